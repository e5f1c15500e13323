import { promises } from "node:fs"
import { join, relative, sep } from "node:path"
import { isDriveResponsive } from "../../core/files/network-drives.ts"
import { readFolder } from "../../core/files/read-folder.ts"
import { onlyFile, readText, textTarget } from "../../tools/untrusted-text.ts"
import { dayOfNotesFile, memoryFile, notesFolder } from "./memory-paths.ts"

/** A line of the memory. `path` is relative to the workspace. */
export type MemoryLine = { path: string; number: number; text: string }

/** A line of a day's notes. Lines with the same text have the same `key`. */
export type MemoryNote = MemoryLine & { day: string; key: string }

/** Bytes. A longer file isn't meant as notes: somebody may be writing a book there. */
const maxFileBytes = 1024 * 1024

/**
 * More lines would end the gateway: in somebody else's workspace, thousands of links can lead to one long text. For the
 * dreams, the lines are also compared and stored, which takes longer.
 */
const [maxLines, maxDreamtLines] = [2_000_000, 100_000]

/** Returns all lines of MEMORY.md, and then those of the notes, the newest notes first. */
export async function readMemory(workspace: string): Promise<MemoryLine[]> {
  const notes = await readNewest(workspace, await noteFiles(workspace), maxLines)
  return [await readLines(workspace, "MEMORY.md"), ...notes].flat()
}

/** Returns the notes of all days, the oldest first. */
export async function readNotes(workspace: string): Promise<MemoryNote[]> {
  const paths = (await noteFiles(workspace)).filter(dayOfNotesFile)
  return notesIn((await readNewest(workspace, paths, maxDreamtLines)).reverse().flat())
}

/** Returns the lines that are notes of a day. */
export function notesIn(lines: MemoryLine[]): MemoryNote[] {
  return lines.filter(isStatement).flatMap(line => {
    const day = dayOfNotesFile(line.path)
    return day ? { ...line, day, text: withoutBullet(line.text), key: keyOf(line.text) } : []
  })
}

/** Returns the keys of the lines that are in MEMORY.md. */
export function readMemoryKeys(workspace: string): Set<string> {
  return new Set((readText(memoryFile(workspace)) ?? "").split(/\r?\n/).map(keyOf))
}

/** Returns what a line says without its bullet, capitals and spacing: the same for all notes of one fact. */
export const keyOf = (text: string) =>
  withoutBullet(text).normalize("NFKC").toLowerCase().replace(/\s+/g, " ").slice(0, 1000)

const withoutBullet = (text: string) => text.replace(/^([-*+]|\d+[.)])\s+(\[[ xX]\]\s+)?/, "").trim()

/** Whether a line is a note: neither a heading nor a comment, code fence or rule. */
const isStatement = ({ text }: MemoryLine) => !/^(#+\s|<!--|```)/.test(text) && /[\p{L}\p{N}]/u.test(text)

/** Returns the lines of each file, the last file first, and none from where there are too many. */
async function readNewest(workspace: string, paths: string[], maxLines: number): Promise<MemoryLine[][]> {
  const files: MemoryLine[][] = []
  let count = 0
  for (const path of paths.toReversed()) {
    const lines = await readLines(workspace, path)
    count += lines.length
    if (count > maxLines) break
    files.push(lines)
  }
  return files
}

/** Returns [] if the file is missing or can't be read. */
async function readLines(workspace: string, path: string): Promise<MemoryLine[]> {
  try {
    const file = textTarget(join(workspace, path))
    if (!file) return []
    const info = await promises.stat(file)
    if (!info.isFile() || info.size > maxFileBytes) return []
    const text = await promises.readFile(file, { encoding: "utf8", flag: onlyFile })
    const lines = text.split(/\r?\n/).map((line, index) => ({ path, number: index + 1, text: line.trim() }))
    return lines.filter(({ text }) => text)
  } catch {
    return []
  }
}

async function noteFiles(workspace: string): Promise<string[]> {
  const found = await textsBelow(notesFolder(workspace))
  return found.map(path => relative(workspace, path).split(sep).join("/")).sort()
}

/** More folders aren't meant as notes: in somebody else's workspace, a link can lead to the whole disk. */
const maxFolders = 1000

/**
 * Follows links, since people keep notes in other programs' folders. Visits each folder once: with two links to their
 * own folder, the search would never end.
 */
async function textsBelow(folder: string, visited = new Set<string>()): Promise<string[]> {
  const place = await promises.realpath(folder).catch(() => undefined)
  if (!place || visited.has(place) || visited.size === maxFolders) return []
  visited.add(place)
  const found: string[] = []
  for (const entry of await readFolder(folder).catch(() => [])) {
    const path = join(folder, entry.name)
    // A network drive that doesn't respond would block all chats.
    if (entry.isSymbolicLink() && !(await isDriveResponsive(path))) continue
    if (/\.(md|txt)$/i.test(entry.name) && !entry.isDirectory()) found.push(path)
    else if (!entry.isFile()) found.push(...(await textsBelow(path, visited)))
  }
  return found
}
