import type { ChangeFragment } from "./types.ts"

export type PatchFragment = Omit<ChangeFragment, "sequence">

/** What a patch does to one file. Each changed passage in it is a chunk. */
export type PatchHunk =
  | { kind: "add"; path: string; contents: string }
  | { kind: "delete"; path: string }
  | { kind: "update"; path: string; movePath?: string; chunks: readonly PatchFragment[] }

/** A parsed piece of a patch, and the index of the line after it. Undefined if the patch is invalid. */
type Read<Piece> = { piece: Piece; next: number } | undefined

/**
 * Returns the changes of a patch, or undefined if any of them is invalid. The gateway applies the same text, with a
 * parser of its own (`parsePatch`), so both must accept the same forms.
 */
export function parseApplyPatch(text: string): PatchHunk[] | undefined {
  const lines = bodyOf(text.trim().split(/\r?\n/))
  if (!lines?.length) return undefined
  const hunks: PatchHunk[] = []
  for (let at = 0; at < lines.length; ) {
    const hunk = readHunk(lines, at)
    if (!hunk) return undefined
    hunks.push(hunk.piece)
    at = hunk.next
  }
  return hunks
}

/**
 * Returns the lines between the patch's first and last marker. Models like to wrap a patch in a heredoc, as for a
 * shell.
 */
function bodyOf(lines: readonly string[]): readonly string[] | undefined {
  const isWrapped = /^<<(?:EOF|'EOF'|"EOF")$/.test(lines[0]!)
  if (isWrapped && !lines.at(-1)!.endsWith("EOF")) return undefined
  const patch = isWrapped ? lines.slice(1, -1) : lines
  const isWhole = patch[0]?.trim() === "*** Begin Patch" && patch.at(-1)!.trim() === "*** End Patch"
  return isWhole ? patch.slice(1, -1) : undefined
}

function readHunk(lines: readonly string[], at: number): Read<PatchHunk> {
  const [, kind, path] = /^\*\*\* (Add|Delete|Update) File: (.+)$/.exec(lines[at]!.trim()) ?? []
  if (!kind || !path) return undefined
  if (kind === "Delete") return { piece: { kind: "delete", path }, next: at + 1 }
  if (kind === "Update") return readUpdate(lines, at + 1, path)
  let next = at + 1
  let contents = ""
  while (lines[next]?.startsWith("+")) contents += `${lines[next++]!.slice(1)}\n`
  return { piece: { kind: "add", path, contents }, next }
}

function readUpdate(lines: readonly string[], at: number, path: string): Read<PatchHunk> {
  const movePath = /^\*\*\* Move to: (.+)$/.exec(lines[at]?.trim() ?? "")?.[1]
  const chunks: PatchFragment[] = []
  let next = movePath ? at + 1 : at
  while (next < lines.length && !lines[next]!.startsWith("***")) {
    if (lines[next]!.trim() === "") {
      next++
      continue
    }
    const chunk = readChunk(lines, next, chunks.length === 0)
    if (!chunk) return undefined
    chunks.push(chunk.piece)
    next = chunk.next
  }
  if (chunks.length === 0) return undefined
  return { piece: { kind: "update", path, ...(movePath && { movePath }), chunks }, next }
}

function readChunk(lines: readonly string[], at: number, isFirst: boolean): Read<PatchFragment> {
  const hasMarker = /^@@(?: |$)/.test(lines[at]!)
  if (!hasMarker && !isFirst) return undefined
  const start = hasMarker ? at + 1 : at
  const before: string[] = []
  const after: string[] = []
  let next = start
  for (; next < lines.length; next++) {
    const [sign = " ", rest] = [lines[next]![0], lines[next]!.slice(1)]
    if (!" +-".includes(sign)) break
    if (sign !== "+") before.push(rest)
    if (sign !== "-") after.push(rest)
  }
  if (next === start) return undefined
  if (lines[next] === "*** End of File") next++
  return { piece: { oldText: before.join("\n"), newText: after.join("\n") }, next }
}
