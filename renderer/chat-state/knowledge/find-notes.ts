import { localRoot, nameOfNote } from "../../../common/knowledge-notes.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { normalizeKnowledgeTerm } from "./search-terms.ts"

const maxNotes = 3
/** A pasted article has tens of thousands of terms. The first ones show what the prompt is about. */
const maxTerms = 300

interface Found {
  relPath: string
  title: string
  mtime: number
}

/** Returns the paths of the notes that match the terms best. */
export async function findNotes(terms: string[]): Promise<string[]> {
  const queries = terms.slice(0, maxTerms)
  const { results } = await hostApi.knowledge.searchAll(queries)
  const best = new Map<string, { relPath: string; mtime: number; score: number }>()
  for (const [index, found] of results.entries()) {
    const key = normalizeKnowledgeTerm(queries[index]!)
    for (const note of found) {
      const score = scoreOf(note, key)
      if (!note.relPath.startsWith(`${localRoot}/`) || score <= (best.get(note.relPath)?.score ?? 0)) continue
      best.set(note.relPath, { relPath: note.relPath, mtime: note.mtime, score })
    }
  }
  return [...best.values()]
    .sort((a, b) => b.score - a.score || b.mtime - a.mtime)
    .slice(0, maxNotes)
    .map(({ relPath }) => relPath)
}

function scoreOf({ relPath, title }: Found, key: string): number {
  const names = [title, nameOfNote(relPath)].map(normalizeKnowledgeTerm)
  if (names.includes(key)) return 100
  if (names.some(name => name.includes(key))) return 80
  return normalizeKnowledgeTerm(relPath.slice(localRoot.length)).includes(key) ? 60 : 20
}
