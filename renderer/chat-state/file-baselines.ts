import { errorMessage } from "../core/errors.ts"
import { hostApi } from "../core/host/host-api.ts"

/** A file as it was before an agent changed it in a turn. */
export type FileBaseline =
  { status: "ok"; content: string } | { status: "missing" } | { status: "unavailable"; reason: string }

const baselines = new Map<string, FileBaseline>()
const reading = new Set<string>()
const keyOf = (turnKey: string, path: string) => `${turnKey}\0${path}`

/** `userTurns` counts the user's turns in the session so far. */
export function turnBaselineKey(sessionKey: string, userTurns: number): string | null {
  const key = sessionKey.trim()
  return key && Number.isFinite(userTurns) && userTurns > 0 ? `${key}|turn:${userTurns}` : null
}

export function prefetchFileBaseline(turnKey: string | null, path: string): void {
  if (!turnKey || !path) return
  const key = keyOf(turnKey, path)
  if (baselines.has(key) || reading.has(key)) return
  reading.add(key)
  readBaseline(path).then(baseline => {
    // A cache that was emptied meanwhile stays empty.
    if (reading.delete(key)) baselines.set(key, baseline)
  })
}

export const getPrefetchedBaseline = (turnKey: string, path: string): FileBaseline | undefined =>
  baselines.get(keyOf(turnKey, path))

export function clearFilePrefetchCache(): void {
  baselines.clear()
  reading.clear()
}

async function readBaseline(path: string): Promise<FileBaseline> {
  try {
    const file = await hostApi.files.readText(path)
    if (file.ok && typeof file.content === "string") return { status: "ok", content: file.content }
    const error = file.ok ? "" : file.error
    return error === "notFound"
      ? { status: "missing" }
      : { status: "unavailable", reason: error || "unknown" }
  } catch (error) {
    return { status: "unavailable", reason: errorMessage(error) }
  }
}
