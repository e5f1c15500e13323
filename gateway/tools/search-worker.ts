import { isUtf8 } from "node:buffer"
import { type Dirent, readdirSync, readFileSync, statSync } from "node:fs"
import { join, matchesGlob, relative } from "node:path"
import { parentPort, workerData } from "node:worker_threads"
import { decodeText, withoutMark } from "./decode-text.ts"
import { isIgnored, type Rules, rulesAbove, rulesOf } from "./ignore-rules.ts"
import { encodingOf, piecesOf } from "./large-text.ts"

const { pattern, glob, root, cwd, gone } = workerData as Record<"pattern" | "root" | "cwd", string> & {
  glob?: string
  /** Network drives that don't answer. */
  gone: string[]
}
const skipped = new Set([".git", "node_modules"])
/** Mostly made by tools: where no rules leave them out, the user's own files come first. */
const searchedLast = /^(\..+|build|coverage|dist|out|target|vendor|venv)$/
const mostMatches = 500
const longestLine = 300
/** Larger files, such as logs, are searched last and piece by piece, as long as there is time. */
const largestWhole = 10 * 1024 * 1024
const endOfTime = Date.now() + 30_000

/** Pages and books have "city’s" where a model writes "city's": a quote would seem to be none. */
const signs: Record<string, string> = { "'": "['‘’]", '"': '["“”„«»]', " ": "[ \\u00a0\\u202f]" }

const expression = expressionOf(pattern)
const found: string[] = []
/** Texts in an encoding that can only be guessed. */
const halfRead = new Set<string>()
const large: { path: string; name: string }[] = []
/** Large ones that nobody looked into to the end. */
const unfinished: string[] = []

/** Takes what models know from other tools too: "(?i)" in front, needless escapes, a brace that stands alone. */
function expressionOf(text: string): RegExp {
  const flags = text.startsWith("(?i)") ? "i" : ""
  const source = text
    .replace(/^\(\?i\)/, "")
    .replace(/\\.|\[(?:\\.|[^\]])*\]?|['" ]/gs, part => signs[part] ?? part)
  try {
    return new RegExp(source, `${flags}u`)
  } catch {
    return new RegExp(source, flags)
  }
}

/** The files of a folder that git would not leave out. */
function* filesOf(root: string): Generator<string> {
  const own = rulesOf(root)
  // A folder that leaves out all of itself, as virtual environments do, was asked for by name.
  const isSealed = isIgnored(join(root, "anything"), false, own)
  const later: [string, Rules[]][] = []
  yield* filesBelow(root, [...rulesAbove(root, cwd), ...(isSealed ? [] : own)], later)
  for (const [folder, rules] of later) yield* filesBelow(folder, rules)
}

function* filesBelow(folder: string, rules: Rules[], later?: [string, Rules[]][]): Generator<string> {
  let entries: Dirent[]
  try {
    entries = readdirSync(folder, { withFileTypes: true })
  } catch {
    return
  }
  // A virtual environment of Python: packages, as in node_modules.
  if (folder !== root && entries.some(({ name }) => name === "pyvenv.cfg")) return
  for (const entry of entries.sort((a, b) => a.name.localeCompare(b.name))) {
    const path = join(folder, entry.name)
    const isFolder = entry.isDirectory()
    if ((!isFolder && !entry.isFile()) || (isFolder && skipped.has(entry.name))) continue
    if (gone.includes(path)) continue
    if (isIgnored(path, isFolder, rules)) continue
    if (!isFolder) {
      yield path
      continue
    }
    const inside = [...rules, ...rulesOf(path)]
    if (later && searchedLast.test(entry.name)) later.push([path, inside])
    else yield* filesBelow(path, inside, later)
  }
}

function searchFile(path: string, name: string) {
  let bytes: Buffer
  try {
    const info = statSync(path)
    // A pipe or a device could be read for ever, and so could some files of the system that claim to be empty.
    if (!info.isFile() || !info.size) return
    if (info.size > largestWhole) {
      large.push({ path, name })
      return
    }
    bytes = readFileSync(path)
  } catch {
    return
  }
  const decoded = decodeText(bytes)
  if (!decoded) return
  if (!decoded.encoding.startsWith("UTF")) halfRead.add(name)
  searchText(decoded.text, name, 1)
}

/** Answers how many line ends there are. */
function searchText(text: string, name: string, firstLine: number): number {
  const lines = withoutMark(text).split(/\r?\n/)
  const lineEnds = lines.length - 1
  // Behind the last line end no line begins.
  if (!lines[lineEnds]) lines.pop()
  for (const [index, line] of lines.entries()) {
    if (found.length < mostMatches && expression.test(line)) {
      found.push(`${name}:${firstLine + index}:${shortened(line)}`)
    }
  }
  return lineEnds
}

function searchLarge(path: string, name: string) {
  const encoding = encodingOf(path)
  if (!encoding) return
  let line = 1
  for (const piece of piecesOf(path)) {
    if (found.length >= mostMatches) return
    if (encoding === "UTF-16" || Date.now() > endOfTime) {
      unfinished.push(name)
      return
    }
    if (!isUtf8(piece)) halfRead.add(name)
    line += searchText(piece.toString("utf8"), name, line)
  }
}

/** With its indentation, which tells where a line belongs. Of a long line the part around the match. */
function shortened(line: string): string {
  if (line.length <= longestLine) return line.trimEnd()
  const start = Math.max(0, line.search(expression) - longestLine / 3)
  const end = start + longestLine
  return `${start ? "…" : ""}${line.slice(start, end)}${end < line.length ? "…" : ""}`
}

for (const path of statSync(root).isDirectory() ? filesOf(root) : [root]) {
  if (found.length >= mostMatches) break
  // As the next call can name it.
  const way = relative(cwd, path)
  const name = way.startsWith("..") ? path : way
  if (!glob || matchesGlob(name, glob) || matchesGlob(name, `**/${glob}`)) searchFile(path, name)
}
for (const { path, name } of large) {
  try {
    searchLarge(path, name)
  } catch {
    // Nobody may read it, or it is gone.
  }
}
if (found.length >= mostMatches) found.push(`Only the first ${mostMatches} matches are shown.`)
if (!found.length) found.push("No matches")
const few = (names: string[]) => names.slice(0, 5).join(", ") + (names.length > 5 ? " and others" : "")
if (unfinished.length)
  found.push(`Too large to be searched to the end: ${few(unfinished)}. Look into them with grep.`)
if (halfRead.size) {
  found.push(
    `Not UTF-8 texts: ${halfRead.size}, namely ${few([...halfRead])}. Words with other letters than a to z may have been ` +
      "missed there: look into them with read.",
  )
}
parentPort!.postMessage(found.join("\n"))
