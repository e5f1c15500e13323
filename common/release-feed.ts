/** What a folder of releases says about its newest one. `npm run release` writes it, and the updater reads it. */
export interface ReleaseRecord {
  version: string
  releaseDate: string
  releaseNotes?: string
  /** The archive beside this record. */
  file: string
  size: number
  /** As `sha512sum` prints it. */
  sha512: string
}

/** Versions become the names of folders. */
export const isReleaseVersion = (version: string) => /^\d+\.\d+\.\d+(-[A-Za-z0-9.-]+)?$/.test(version)

/** "1.4.0-beta.2" belongs to the channel "beta", "1.4.0" to "latest". */
export const channelOfVersion = (version: string) => /-([a-zA-Z]+)/.exec(version)?.[1] ?? "latest"

export const recordName = (platform: string, arch: string) => `${platform}-${arch}.json`
