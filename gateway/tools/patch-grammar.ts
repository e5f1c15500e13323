/** One change of an update: whole lines of the file, and those that replace them. */
export type PatchChunk = {
  /** A line of the old file somewhere above the change, which helps to find it. */
  after?: string
  oldLines: string[]
  newLines: string[]
  atEnd: boolean
}

/** All that the patch does to one file. */
export type PatchHunk =
  | { kind: "add"; path: string; contents: string }
  | { kind: "delete"; path: string }
  | { kind: "update"; path: string; movePath?: string; chunks: PatchChunk[] }

const headers = { add: "*** Add File: ", delete: "*** Delete File: ", update: "*** Update File: " }
const moveTo = "*** Move to: "
/**
 * Finds the line numbers of other patch formats, as in `@@ -3,2 +3 @@ def f():`. They are ignored, since models count
 * badly.
 */
const lineNumbers = /^-\d+(,\d+)? \+\d+(,\d+)?( @@|$)/
const heredocStarts = ["<<EOF", "<<'EOF'", '<<"EOF"']

/**
 * Parses a patch strictly: the application parses the same text to show the changes (`parseApplyPatch`), so a form that
 * it doesn't know mustn't work here either.
 */
export function parsePatch(text: string): PatchHunk[] {
  const body = withoutEnvelope(text.trim().split(/\r?\n/))
  const hunks: PatchHunk[] = []
  while (body.length) hunks.push(takeHunk(body))
  if (!hunks.length) throw new Error("The patch changes nothing")
  return hunks
}

function withoutEnvelope(lines: string[]): string[] {
  if (heredocStarts.includes(lines[0]!)) {
    if (lines.length < 2 || !lines.at(-1)!.endsWith("EOF")) throw new Error('The patch must end with "EOF"')
    lines = lines.slice(1, -1)
  }
  if (lines[0]?.trim() !== "*** Begin Patch") throw new Error('The patch must begin with "*** Begin Patch"')
  if (lines.length < 2 || lines.at(-1)!.trim() !== "*** End Patch") {
    throw new Error('The patch must end with "*** End Patch"')
  }
  return lines.slice(1, -1)
}

/** Removes the lines of the first hunk from `body`, and parses them. */
function takeHunk(body: string[]): PatchHunk {
  const header = body.shift()!.trim()
  const pathAfter = (marker: string) => header.slice(marker.length)
  if (header.startsWith(headers.add)) {
    let contents = ""
    while (body[0]?.startsWith("+")) contents += `${body.shift()!.slice(1)}\n`
    return { kind: "add", path: pathAfter(headers.add), contents }
  }
  if (header.startsWith(headers.delete)) return { kind: "delete", path: pathAfter(headers.delete) }
  if (!header.startsWith(headers.update)) throw new Error(`Not a header of a patch: "${header}"`)

  const path = pathAfter(headers.update)
  const move = body[0]?.trim()
  const movePath = move?.startsWith(moveTo) ? move.slice(moveTo.length) : undefined
  if (movePath !== undefined) body.shift()
  const chunks: PatchChunk[] = []
  while (body.length && !body[0]!.startsWith("***")) {
    if (body[0]!.trim()) chunks.push(takeChunk(body, chunks.length === 0))
    else body.shift()
  }
  if (!chunks.length) {
    const advice = movePath
      ? " To rename it as it is, add one of its lines with a space in front, or use exec."
      : ""
    throw new Error(`The update of ${path} has no changes.${advice}`)
  }
  return { kind: "update", path, ...(movePath !== undefined && { movePath }), chunks }
}

function takeChunk(body: string[], first: boolean): PatchChunk {
  const chunk: PatchChunk = { oldLines: [], newLines: [], atEnd: false }
  const marker = body[0]!
  if (marker === "@@" || marker.startsWith("@@ ")) {
    body.shift()
    const line = marker.slice(3).replace(lineNumbers, "")
    if (line.trim()) chunk.after = line.trim()
  } else if (!first) {
    throw new Error(`A further change must begin with "@@", not with "${marker}"`)
  }
  let count = 0
  for (; body.length; count++) {
    const line = body[0]!
    if (line === "*** End of File" && count > 0) {
      body.shift()
      chunk.atEnd = true
      break
    }
    if (line !== "" && !" +-".includes(line[0]!)) break
    body.shift()
    if (line[0] !== "+") chunk.oldLines.push(line.slice(1))
    if (line[0] !== "-") chunk.newLines.push(line.slice(1))
  }
  if (!count)
    throw new Error(`A change must begin with " ", "+" or "-"${body[0] ? `, not with "${body[0]}"` : ""}`)
  if (lineNumbers.test(marker.slice(3)) && chunk.after === undefined && !chunk.oldLines.length)
    throw new Error(
      `The numbers in "${marker}" are ignored. Take a line beside the new ones too, with a space in front; ` +
        "with @@ alone they go to the end of the file.",
    )
  return chunk
}
