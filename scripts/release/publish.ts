import { spawnSync } from "node:child_process"
import { createHash } from "node:crypto"
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { feedFileName, type ReleaseRecord } from "../../common/release-feed.ts"
import { CommandError } from "../command-error.ts"
import { inProject } from "../project.ts"

/** Packs a gathered release into the folder of the feed, and makes it the newest one there. */
export function publishRelease(version: string, gathered: string, feed: string): string {
  const { platform, arch } = process
  const file = `tessro-${version}-${platform}-${arch}.tar.gz`
  const archive = join(feed, file)
  const packed = spawnSync(
    "tar",
    // If root unpacks the archive, the files belong to root, not to the user with the packager's id. All users can
    // start Tessro, even if the packager's own files are private.
    [
      "--create",
      "--gzip",
      "--owner=0",
      "--group=0",
      "--mode=a+rX",
      `--file=${archive}`,
      "--directory",
      gathered,
      "tessro",
    ],
    { encoding: "utf8" },
  )
  if (packed.status !== 0)
    throw new CommandError(`The release could not be packed: ${packed.error?.message ?? packed.stderr}`)

  const content = readFileSync(archive)
  const notes = inProject("RELEASE-NOTES.md")
  const record: ReleaseRecord = {
    version,
    releaseDate: new Date().toISOString(),
    ...(existsSync(notes) && { releaseNotes: readFileSync(notes, "utf8").trim() }),
    file,
    size: content.length,
    sha512: createHash("sha512").update(content).digest("hex"),
  }
  // An atomic write, since Tessro may request the record at any time.
  const recordPath = join(feed, feedFileName(platform, arch))
  writeFileSync(`${recordPath}.new`, `${JSON.stringify(record, null, 2)}\n`)
  renameSync(`${recordPath}.new`, recordPath)
  return archive
}
