import { isUtf8 } from "node:buffer"
import { readFileSync, readlinkSync, statSync } from "node:fs"
import { basename, dirname, isAbsolute, join, matchesGlob, relative, resolve } from "node:path"
import { parentPort, workerData } from "node:worker_threads"
import { readFolderSync } from "../core/files/read-folder.ts"
import { decodeText, withoutByteOrderMark } from "./decode-text.ts"
import { isIgnored, type Rules, rulesAbove, rulesOf } from "./ignore-rules.ts"
import { encodingOf, readChunks } from "./large-text.ts"

const { pattern, glob, root, cwd, unresponsiveDrives } = workerData as Record<
  "pattern" | "root" | "cwd",
  string
> & {
  glob?: string
  /** The paths of network drives that don't respond. */
  unresponsiveDrives: string[]
}
/** Whether only one file is searched. The model knows its path, which would only lengthen each line of the result. */
const isOneFile = !statSync(root).isDirectory()
/** Whether the model has named a file, which it can also do with the glob. */
const hasNamedFile = isOneFile || (glob !== undefined && !/[*?{[]/.test(glob))
const skipped = new Set([".git", "node_modules"])
/**
 * Whether the `node_modules` in a folder has packages of pnpm, such as `.pnpm/react@19.0.0/node_modules`. Elsewhere are
 * only links to them.
 */
const hasPackages = (folder: string) => basename(dirname(folder)) === ".pnpm"
/**
 * Folders that mostly contain generated files. Unless ignore rules exclude them, they are searched after the user's own
 * files.
 */
const searchedLast = /^(\..+|build|coverage|dist|out|target|vendor|venv)$/
const maxMatches = 500
/**
 * Matches, unless the model has named the file. A name in each row of a table would hide the scripts that use it.
 * Translations count as one file, since they repeat each text of a program for up to a hundred languages.
 */
const maxMatchesPerFile = 100
const translations = "**/*.po"
const maxLineLength = 300
/** Matches. An export of years of chats can be a single line. */
const maxMatchesPerLine = 10
/** Bytes. Larger files, such as logs, are searched last and in chunks, until `largeFilesDeadline`. */
const maxWholeBytes = 10 * 1024 * 1024
const largeFilesDeadline = Date.now() + 30_000

/**
 * Web pages and books have typographic quotes and spaces ("city’s"). A model writes plain ones ("city's"), and would
 * find nothing.
 */
const typographicVariants: Record<string, string> = {
  "'": "['‘’]",
  '"': '["“”„«»]',
  " ": "[ \\u00a0\\u202f]",
}

/**
 * Joins a letter and its accent: names on Macs and texts from some PDFs have "ü" as two characters. Nobody can see
 * that, and a model writes one.
 */
const toNfc = (text: string) => text.normalize("NFC")

/**
 * Returns a text as people read it. Exported chats can have "\u00fc" for "ü", and Russian ones consist of such escapes.
 * Those of ASCII characters stay, so that the text keeps its lines.
 */
const decodeEscapes = (text: string) =>
  toNfc(text.replace(/(?:\\u(?!00[0-7])[\da-fA-F]{4})+/g, signs => JSON.parse(`"${signs}"`)))

const expression = compilePattern(toNfc(pattern))
/**
 * Whether the pattern has only ASCII characters. These are always written in the same way, so most searches don't need
 * `decodeEscapes`.
 */
const isAsciiPattern = /^[\0-\x7f]*$/.test(expression.source)
/** Whether `decodeEscapes` could change a text. */
const mayHaveEscapes = (text: string) => text.includes("\\u") || /[\u0300-\uffff]/.test(text)
const everyMatch = new RegExp(expression, `${expression.flags}g`)
/**
 * Replaces the dots in a path or a glob, except in the names "." and "..". `matchesGlob` treats names with a dot in
 * front as hidden: "*.yml" would leave out `.gitlab-ci.yml`, and "*.md" the user's notes, which are in `~/.brantlix`.
 */
const unhide = (path: string) =>
  path
    .split("/")
    .map(name => (name === "." || name === ".." ? name : name.replaceAll(".", "·")))
    .join("/")
const wanted = glob && unhide(toNfc(glob))
function isWanted(name: string): boolean {
  const usualName = unhide(toNfc(name))
  return !wanted || matchesGlob(usualName, wanted) || matchesGlob(usualName, `**/${wanted}`)
}
const found: string[] = []
/** Files whose encoding could only be guessed. */
const guessedFiles = new Set<string>()
/** Files with more matches in one line than are shown. */
const truncatedFiles = new Set<string>()
const matchCounts = new Map<string, number>()
/**
 * Symbolic links out of the searched folder. They aren't followed, since they can lead in a circle, or to a network
 * drive that doesn't respond.
 */
const links: string[] = []
/** Folders that git ignores, and such files that fit the glob. Logs and `.env` files are often among them. */
const ignored: string[] = []
/** Files and folders that the user may not read, or that a drive doesn't deliver. */
const unreadable: string[] = []
/** PDFs, office documents and compressed files, such as last week's logs: their text can't be searched here. */
const documents: string[] = []
const documentName = /\.(pdf|docx?|xls[xm]?|pptx?|od[pst]|wps|et|dps|ofd|gz|xz|bz2|zst|zip|rar|7z)$/i
const largeFiles: { path: string; name: string }[] = []
/** Large files that weren't searched to the end. */
const unfinished: string[] = []

/**
 * Compiles the model's pattern. Accepts what models know from other tools: "(?i)", which then applies to the whole
 * pattern, needless escapes, and unescaped braces.
 */
function compilePattern(text: string): RegExp {
  let flags = ""
  const source = text.replace(/\\.|\[(?:\\.|[^\]])*\]?|\(\?i\)|['" ]/gs, part => {
    if (part !== "(?i)") return typographicVariants[part] ?? part
    flags = "i"
    return ""
  })
  try {
    return new RegExp(source, `${flags}u`)
  } catch {
    return new RegExp(source, flags)
  }
}

/** Yields the files of a folder, except for those that git would ignore. */
function* filesOf(root: string): Generator<string> {
  const own = rulesOf(root)
  // The rules in a virtual environment exclude all of its files. They don't apply if the model has named that folder.
  const isSealed = isIgnored(join(root, "anything"), false, own)
  const later: [string, Rules[]][] = []
  yield* filesBelow(root, [...rulesAbove(root, cwd), ...(isSealed ? [] : own)], later)
  for (const [folder, rules] of later) yield* filesBelow(folder, rules)
}

function* filesBelow(folder: string, rules: Rules[], later?: [string, Rules[]][]): Generator<string> {
  let entries: ReturnType<typeof readFolderSync>
  try {
    entries = readFolderSync(folder)
  } catch (error) {
    noteUnreadable(relative(cwd, folder), error)
    return
  }
  // A virtual environment of Python. Like node_modules, it contains packages.
  if (folder !== root && entries.some(({ name }) => name === "pyvenv.cfg")) return
  for (const entry of entries.sort((a, b) => a.name.localeCompare(b.name))) {
    const path = join(folder, entry.name)
    const isFolder = entry.isDirectory()
    if (entry.isSymbolicLink() && leadsOut(path) && !isIgnored(path, true, rules))
      links.push(relative(cwd, path))
    if ((!isFolder && !entry.isFile()) || (isFolder && skipped.has(entry.name) && !hasPackages(folder)))
      continue
    if (unresponsiveDrives.includes(path)) continue
    if (isIgnored(path, isFolder, rules)) {
      const name = relative(cwd, path)
      if (isFolder || isWanted(name)) ignored.push(name)
      continue
    }
    if (!isFolder) {
      yield path
      continue
    }
    const inside = [...rules, ...rulesOf(path)]
    if (later && searchedLast.test(entry.name)) later.push([path, inside])
    else yield* filesBelow(path, inside, later)
  }
}

/** Whether a link leads out of the searched folder. The target of any other link is found at its own path. */
function leadsOut(link: string): boolean {
  try {
    const relativePath = relative(root, resolve(dirname(link), readlinkSync(link)))
    // On Windows, `relative` returns an absolute path for another drive.
    return relativePath.startsWith("..") || isAbsolute(relativePath)
  } catch {
    return false
  }
}

/** Leaves out what no longer exists, such as a lock file that its program has removed. */
function noteUnreadable(name: string, error: unknown) {
  if (Object(error).code !== "ENOENT") unreadable.push(name || ".")
}

function searchFile(path: string, name: string) {
  let bytes: Buffer
  try {
    const info = statSync(path)
    // Reading a pipe or a device might never end, and neither might some system files whose size is 0.
    if (!info.isFile() || !info.size) return
    if (info.size > maxWholeBytes) {
      largeFiles.push({ path, name })
      return
    }
    bytes = readFileSync(path)
  } catch (error) {
    noteUnreadable(name, error)
    return
  }
  const decoded = decodeText(bytes)
  if (!decoded) {
    if (documentName.test(name)) documents.push(name)
    return
  }
  if (!decoded.encoding.startsWith("UTF")) guessedFiles.add(name)
  searchText(withoutByteOrderMark(decoded.text), name, 1)
}

/** Searches a text, and returns the number of its line ends. */
function searchText(text: string, name: string, firstLine: number): number {
  const lines = text.split(/\r?\n/)
  const lineEnds = lines.length - 1
  const readable = isAsciiPattern || !mayHaveEscapes(text) ? text : decodeEscapes(text)
  // `decodeEscapes` never changes the number of lines.
  const readableLines = readable === text ? lines : readable.split(/\r?\n/)
  // A line end at the end of the text doesn't start another line.
  if (!lines[lineEnds]) lines.pop()
  for (const [index, line] of lines.entries()) {
    if (found.length >= maxMatches) break
    const parts = partsWithMatch(line, readableLines[index]!)
    if (!parts.length) continue
    if (parts.length > maxMatchesPerLine) truncatedFiles.add(name)
    const place = `${isOneFile ? "" : `${name}:`}${firstLine + index}`
    found.push(...parts.slice(0, maxMatchesPerLine).map(part => `${place}:${part}`))
  }
  return lineEnds
}

function searchLarge(path: string, name: string) {
  const encoding = encodingOf(path)
  if (!encoding) {
    if (documentName.test(name)) documents.push(name)
    return
  }
  let line = 1
  for (const piece of readChunks(path)) {
    if (found.length >= maxMatches) return
    if (encoding === "UTF-16" || Date.now() > largeFilesDeadline) {
      unfinished.push(name)
      return
    }
    if (!isUtf8(piece)) guessedFiles.add(name)
    line += searchText(withoutByteOrderMark(piece.toString("utf8")), name, line)
  }
}

/**
 * Returns what to show of a line that matches, or an empty list. A line is shown unchanged, so that the model can quote
 * it in an edit, and with its indentation, which shows the structure. A long line is rarely code: only the parts around
 * its matches are shown, as people read them.
 */
function partsWithMatch(line: string, readable: string): string[] {
  if (line.length > maxLineLength) {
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
    // The previous part already shows this match.
    if (parts.length && index + match.length <= end) continue
    const start = Math.max(0, index - maxLineLength / 3)
    end = start + maxLineLength
    parts.push(`${start ? "…" : ""}${line.slice(start, end)}${end < line.length ? "…" : ""}`)
    // After a long match, as of ".*", there are hardly any others, and finding that out can take a minute.
    if (parts.length > maxMatchesPerLine || match.length > maxLineLength) break
  }
  return parts
}

/** Counts the matches that a file has added to `found`, and drops those beyond the limit. */
function limitMatches(name: string, before: number) {
  const file = name.endsWith(".po") && !glob?.includes(".po") ? translations : name
  const added = found.length - before
  const count = (matchCounts.get(file) ?? 0) + added
  matchCounts.set(file, count)
  if (!hasNamedFile && count > maxMatchesPerFile) found.length -= Math.min(added, count - maxMatchesPerFile)
}

let fitsGlob = false
for (const path of isOneFile ? [root] : filesOf(root)) {
  if (found.length >= maxMatches) break
  // In the form in which the model can pass it to its next tool call.
  const relativePath = relative(cwd, path)
  const name = relativePath.startsWith("..") ? path : relativePath
  if (!isWanted(name)) continue
  fitsGlob = true
  const before = found.length
  searchFile(path, name)
  limitMatches(name, before)
}
for (const { path, name } of largeFiles) {
  const before = found.length
  try {
    searchLarge(path, name)
  } catch (error) {
    noteUnreadable(name, error)
  }
  limitMatches(name, before)
}
if (found.length >= maxMatches) found.push(`Only the first ${maxMatches} matches are shown.`)
const few = (names: string[]) => names.slice(0, 5).join(", ") + (names.length > 5 ? " and others" : "")
if (!found.length) {
  // Models also write "src/" and "*.ts,*.tsx", or mean the brackets in "app/[id]/page.tsx" literally.
  found.push(wanted && !fitsGlob ? `No searched file fits the glob "${glob}"` : "No matches")
  if (links.length)
    found.push(`Links were not followed: ${few(links)}. Give one as \`path\` to search there.`)
  if (ignored.length)
    found.push(`What git ignores was not searched: ${few(ignored)}. Give one as \`path\` to search there.`)
  if (unreadable.length) found.push(`Could not be read: ${few(unreadable)}.`)
  if (documents.length)
    found.push(
      `PDFs, office files and packed ones were not searched: ${documents.length}, namely ${few(documents)}.`,
    )
}
if (truncatedFiles.size)
  found.push(
    `Of a long line only the first ${maxMatchesPerLine} matches are shown: ${few([...truncatedFiles])}.`,
  )
const fullFiles = [...matchCounts].flatMap(([file, count]) => (count > maxMatchesPerFile ? file : []))
if (!hasNamedFile && fullFiles.length)
  found.push(
    `Only the first ${maxMatchesPerFile} matches are shown of ${few(fullFiles)}. Give one as \`path\` or \`glob\` to see more.`,
  )
if (unfinished.length)
  found.push(`Too large to be searched to the end: ${few(unfinished)}. Look into them with grep.`)
if (guessedFiles.size && /\P{ASCII}/u.test(pattern)) {
  found.push(
    `Not UTF-8 texts: ${guessedFiles.size}, namely ${few([...guessedFiles])}. Words with other letters than a to z may have been ` +
      "missed there: look into them with read.",
  )
}
parentPort!.postMessage(found.join("\n"))
