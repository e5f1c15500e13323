import { isUtf8 } from "node:buffer"
import { type Dirent, readdirSync, readFileSync, readlinkSync, statSync } from "node:fs"
import { dirname, isAbsolute, join, matchesGlob, relative, resolve } from "node:path"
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
/** Years of chats, as other programs hand them out, are one line. */
const mostInLine = 10
/** Larger files, such as logs, are searched last and piece by piece, as long as there is time. */
const largestWhole = 10 * 1024 * 1024
const endOfTime = Date.now() + 30_000

/** Pages and books have "city’s" where a model writes "city's": a quote would seem to be none. */
const signs: Record<string, string> = { "'": "['‘’]", '"': '["“”„«»]', " ": "[ \\u00a0\\u202f]" }

/** Macs write an "ü" in names as two letters, and so do some PDFs. Nobody can see it, and a model writes one. */
const usualLetters = (text: string) => text.normalize("NFC")

/** As people read it: exported chats can have "\u00fc" for an "ü", and Russian ones nothing but such signs. */
const asRead = (text: string) =>
  usualLetters(text.replace(/(?:\\u(?!00[0-7])[\da-fA-F]{4})+/g, signs => JSON.parse(`"${signs}"`)))

const expression = expressionOf(usualLetters(pattern))
/** Plain letters are always written in the same way, and most searches need no second look. */
const hasOnlyPlain = /^[\0-\x7f]*$/.test(expression.source)
/** Nor does a text without these signs need one. */
const hasOtherForm = (text: string) => text.includes("\\u") || /[\u0300-\uffff]/.test(text)
const everyMatch = new RegExp(expression, `${expression.flags}g`)
const wanted = glob && usualLetters(glob)
const found: string[] = []
/** Texts in an encoding that can only be guessed. */
const halfRead = new Set<string>()
/** With more matches in one line than are shown. */
const cutShort = new Set<string>()
/** They can lead in a circle, or to a network drive that is gone. */
const links: string[] = []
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
    if (entry.isSymbolicLink() && leadsOut(path) && !isIgnored(path, true, rules))
      links.push(relative(cwd, path))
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

/** What else a link leads to is searched where it lies. */
function leadsOut(link: string): boolean {
  try {
    const way = relative(root, resolve(dirname(link), readlinkSync(link)))
    // On Windows there is no way to another drive.
    return way.startsWith("..") || isAbsolute(way)
  } catch {
    return false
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
  searchText(withoutMark(decoded.text), name, 1)
}

/** Answers how many line ends there are. */
function searchText(text: string, name: string, firstLine: number): number {
  const lines = text.split(/\r?\n/)
  const lineEnds = lines.length - 1
  const readable = hasOnlyPlain || !hasOtherForm(text) ? text : asRead(text)
  // It has the same lines.
  const readableLines = readable === text ? lines : readable.split(/\r?\n/)
  // Behind the last line end no line begins.
  if (!lines[lineEnds]) lines.pop()
  for (const [index, line] of lines.entries()) {
    if (found.length >= mostMatches) break
    const parts = partsWithMatch(line, readableLines[index]!)
    if (!parts.length) continue
    if (parts.length > mostInLine) cutShort.add(name)
    found.push(...parts.slice(0, mostInLine).map(part => `${name}:${firstLine + index}:${part}`))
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
    line += searchText(withoutMark(piece.toString("utf8")), name, line)
  }
}

/**
 * A line as it stands, so that a change can name it, with its indentation, which tells where it belongs. A long one is
 * mostly no code, and the parts around its matches are shown as people read them.
 */
function partsWithMatch(line: string, readable: string): string[] {
  if (line.length > longestLine) {
    const parts = partsAroundMatches(readable)
    return parts.length || readable === line ? parts : partsAroundMatches(line)
  }
  const isFound = expression.test(line) || (readable !== line && expression.test(readable))
  return isFound ? [line.trimEnd()] : []
}

function partsAroundMatches(line: string): string[] {
  const parts: string[] = []
  let end = 0
  for (const { index, 0: match } of line.matchAll(everyMatch)) {
    // Seen in the part before.
    if (parts.length && index + match.length <= end) continue
    const start = Math.max(0, index - longestLine / 3)
    end = start + longestLine
    parts.push(`${start ? "…" : ""}${line.slice(start, end)}${end < line.length ? "…" : ""}`)
    // A ".*" that reached far finds nothing more, and can need a minute for that.
    if (parts.length > mostInLine || match.length > longestLine) break
  }
  return parts
}

for (const path of statSync(root).isDirectory() ? filesOf(root) : [root]) {
  if (found.length >= mostMatches) break
  // As the next call can name it.
  const way = relative(cwd, path)
  const name = way.startsWith("..") ? path : way
  const usualName = usualLetters(name)
  if (!wanted || matchesGlob(usualName, wanted) || matchesGlob(usualName, `**/${wanted}`))
    searchFile(path, name)
}
for (const { path, name } of large) {
  try {
    searchLarge(path, name)
  } catch {
    // Nobody may read it, or it is gone.
  }
}
if (found.length >= mostMatches) found.push(`Only the first ${mostMatches} matches are shown.`)
const few = (names: string[]) => names.slice(0, 5).join(", ") + (names.length > 5 ? " and others" : "")
if (!found.length) {
  found.push("No matches")
  if (links.length)
    found.push(`Links were not followed: ${few(links)}. Give one as \`path\` to search there.`)
}
if (cutShort.size)
  found.push(`Of a long line only the first ${mostInLine} matches are shown: ${few([...cutShort])}.`)
if (unfinished.length)
  found.push(`Too large to be searched to the end: ${few(unfinished)}. Look into them with grep.`)
if (halfRead.size) {
  found.push(
    `Not UTF-8 texts: ${halfRead.size}, namely ${few([...halfRead])}. Words with other letters than a to z may have been ` +
      "missed there: look into them with read.",
  )
}
parentPort!.postMessage(found.join("\n"))
