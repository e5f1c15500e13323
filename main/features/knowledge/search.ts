import { readFile, stat } from "node:fs/promises"
import { join } from "node:path"
import type { KnowledgeMatch } from "../../../common/host/knowledge.ts"
import { localRoot, noteTitle } from "../../../common/knowledge-notes.ts"
import { onlyFile } from "../../chat/files/open-for-reading.ts"
import { decodeText } from "../../core/files/decode-text.ts"
import { listNotes } from "./list-notes.ts"
import { maxNoteBytes } from "./note-paths.ts"

const maxResults = 50
/** The number of notes that are read at the same time. */
const batchSize = 32

/**
 * Returns the notes that contain a query, for each of the queries. Reads every note at most once. The first `pathStart`
 * characters of the notes' paths are ignored.
 */
export async function searchNotes(
  vault: string,
  queries: string[],
  pathStart = 0,
): Promise<KnowledgeMatch[][]> {
  const searches = queries.map(query => ({
    query: composeCharacters(query.trim()).toLowerCase(),
    found: [] as KnowledgeMatch[],
  }))
  const paths = await listNotes(vault, localRoot)
  for (let start = 0; start < paths.length; start += batchSize) {
    const open = searches.filter(({ found }) => found.length < maxResults)
    if (open.length === 0) break
    const notes = await Promise.all(
      paths.slice(start, start + batchSize).map(relPath => readForSearch(vault, relPath)),
    )
    for (const note of notes) {
      if (!note) continue
      for (const { query, found } of open) {
        if (found.length < maxResults && note.contains(query, pathStart)) found.push(note.matchFor(query))
      }
    }
  }
  return searches.map(({ found }) => found)
}

/**
 * Composes characters (NFC). macOS stores an "ü" in file names as two characters, and so do some PDFs, but nobody types
 * it like that.
 */
const composeCharacters = (text: string) => text.normalize("NFC")

/** Returns undefined if a note is too long or can't be read: the others can still be found. */
async function readForSearch(vault: string, relPath: string) {
  const path = join(vault, relPath.slice(localRoot.length))
  try {
    const { size, mtimeMs } = await stat(path)
    if (size > maxNoteBytes) return undefined
    const text = await decodeText(await readFile(path, { flag: onlyFile }))
    return searchable(relPath, composeCharacters(text), mtimeMs)
  } catch {
    return undefined
  }
}

function searchable(relPath: string, content: string, mtime: number) {
  const words = content.toLowerCase()
  const place = composeCharacters(relPath).toLowerCase()
  let shown: { title: string; text: string } | undefined
  return {
    contains: (query: string, pathStart: number) => words.includes(query) || place.includes(query, pathStart),
    matchFor(query: string): KnowledgeMatch {
      shown ??= { title: noteTitle(content, relPath), text: plainText(content) }
      return { relPath, title: shown.title, excerpt: excerptOf(shown.text, query), mtime }
    },
  }
}

/** Returns a text in one line, without the front matter. */
const plainText = (content: string) =>
  content
    .replace(/^---[\s\S]*?---\s*/m, "")
    .replace(/\s+/g, " ")
    .trim()

function excerptOf(text: string, query: string): string {
  const place = query ? text.toLowerCase().indexOf(query) : -1
  return place < 0 ? text.slice(0, 180) : text.slice(Math.max(0, place - 60), place + query.length + 120)
}
