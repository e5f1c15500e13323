import { realTarget } from "../config/real-target.ts"
import { readRecords, type TranscriptRecord } from "../sessions/transcript.ts"
import { versionOf } from "../tools/text-file.ts"

/** Kept with the result of a call: by it a later one knows whether somebody else has changed a file since. */
type Versions = { versions?: Record<string, string> }

export function versionsOf(paths: string[]): Versions {
  const versions = paths.map(realTarget).flatMap(path => {
    const version = versionOf(path)
    return version ? [[path, version] as const] : []
  })
  return versions.length ? { versions: Object.fromEntries(versions) } : {}
}

/** Whether a session knows all that a file holds now. */
export function isSeen(sessionKey: string, path: string): boolean {
  const current = versionOf(realTarget(path))
  return !current || current === knownVersion(sessionKey, path)
}

/** The version in which a session last read or wrote all of a file. */
export function knownVersion(sessionKey: string, path: string): string | undefined {
  const file = realTarget(path)
  const versionIn = (record: TranscriptRecord) =>
    record.type === "message" && record.message?.role === "toolResult"
      ? (record.message.details as Versions | undefined)?.versions?.[file]
      : undefined
  const last = readRecords(sessionKey).findLast(versionIn)
  return last && versionIn(last)
}
