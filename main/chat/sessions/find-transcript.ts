import { basename, dirname, join, relative } from "node:path"
import { isAbsoluteAnyPlatform } from "../../gateway/config/paths.ts"
import { listedEntries, mappedEntry, type SessionEntry, type SessionIndex } from "./session-index.ts"

type TranscriptLocation =
  | { ok: true; resolvedSrcPath: string; sessionsDirAbs: string; baseId: string }
  | { ok: false; failure: { kind: "not-found" } | { kind: "path-outside-scope"; resolvedPath: string } }

type Found = { file: string } | { path: string } | undefined

/** Finds a transcript that is to be changed or deleted. It must be in the agent's own folder. */
export function resolveTranscriptPath(
  index: SessionIndex,
  sessionsDir: string,
  sessionKey: string,
): TranscriptLocation {
  const [listed] = listedEntries(index, sessionKey)
  const file = listed && (fileOf(listed) ?? nonEmptyText(listed.id))
  const found: Found = file ? { file } : findByKey(index, sessionKey, isAbsoluteAnyPlatform)
  if (!found) return { ok: false, failure: { kind: "not-found" } }

  const resolvedSrcPath = pathOf(found, sessionsDir)
  const sessionsDirAbs = dirname(resolvedSrcPath)
  const below = relative(sessionsDir, sessionsDirAbs)
  if (below.startsWith("..") || isAbsoluteAnyPlatform(below)) {
    return { ok: false, failure: { kind: "path-outside-scope", resolvedPath: resolvedSrcPath } }
  }
  return { ok: true, resolvedSrcPath, sessionsDirAbs, baseId: basename(resolvedSrcPath, ".jsonl") }
}

/** Finds a transcript that is to be read, wherever the gateway says that it is. */
export function locateTranscriptFile(
  sessionKey: string,
  sessionsDir: string,
  index: SessionIndex,
): string | undefined {
  const [listed] = listedEntries(index, sessionKey)
  const path = nonEmptyText(listed?.sessionFile) ?? nonEmptyText(listed?.absolutePath)
  if (path && isFullPath(path)) return path
  const file = listed && (fileOf(listed) ?? nonEmptyText(listed.id))
  const found: Found = file ? { file } : findByKey(index, sessionKey, isFullPath)
  return found && pathOf(found, sessionsDir)
}

const isFullPath = (path: string) => /^(\/|[A-Za-z]:\\)/.test(path)

function findByKey(index: SessionIndex, sessionKey: string, isAbsolute: (path: string) => boolean): Found {
  const entry = mappedEntry(index, sessionKey)
  if (entry === undefined) return undefined
  if (typeof entry === "string") return entry ? { file: entry } : undefined
  const path = nonEmptyText(entry.sessionFile) ?? fileOf(entry)
  if (path) return isAbsolute(path) ? { path } : { file: path }
  const id = nonEmptyText(entry.id) ?? nonEmptyText(entry.sessionId)
  return id ? { file: id } : undefined
}

const fileOf = ({ file, fileName, path }: SessionEntry) =>
  nonEmptyText(file) ?? nonEmptyText(fileName) ?? nonEmptyText(path)

function pathOf(found: { file: string } | { path: string }, sessionsDir: string): string {
  if ("path" in found) return found.path
  return join(sessionsDir, found.file.endsWith(".jsonl") ? found.file : `${found.file}.jsonl`)
}

const nonEmptyText = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined)
