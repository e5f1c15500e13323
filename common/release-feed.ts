/** Describes the newest release in a folder. `npm run release` writes it, and the updater reads it. */
export interface ReleaseRecord {
  version: string
  releaseDate: string
  releaseNotes?: string
  /** The name of the archive, which is in the same folder. */
  file: string
  size: number
  /** In hexadecimal, as `sha512sum` prints it. */
  sha512: string
}

/** Whether a text is a valid version. Versions become the names of folders. */
export const isReleaseVersion = (version: string) => /^\d+\.\d+\.\d+(-[A-Za-z0-9.-]+)?$/.test(version)

/** Returns "beta" for "1.4.0-beta.2", and "latest" for "1.4.0". */
export const channelOfVersion = (version: string) => /-([a-zA-Z]+)/.exec(version)?.[1] ?? "latest"

/** Returns the name of the file that contains the `ReleaseRecord` for a system, such as "linux-x64.json". */
export const feedFileName = (platform: string, arch: string) => `${platform}-${arch}.json`
