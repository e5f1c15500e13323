import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"

export interface NoteRow {
  node: KnowledgeEntry
  depth: number
  /** All folders are always open. */
  isExpanded: boolean
}

export function treeRows(entries: KnowledgeEntry[], depth = 0, rows: NoteRow[] = []): NoteRow[] {
  for (const node of entries) {
    rows.push({ node, depth, isExpanded: node.isDir })
    if (node.children) treeRows(node.children, depth + 1, rows)
  }
  return rows
}

/** Macs write an "ü" in names as two letters, and nobody types it so. */
const usualLetters = (text: string) => text.normalize("NFC").toLowerCase()

/** The notes with the text in their path, as it is on disk or as it is shown. Folders are left out. */
export function findRows(rows: NoteRow[], query: string, shownPath: (relPath: string) => string): NoteRow[] {
  const text = usualLetters(query.trim())
  if (!text) return rows
  const contains = (path: string) => usualLetters(path).includes(text)
  const withoutRoot = (path: string) => path.slice(path.indexOf("/"))
  return rows
    .filter(
      ({ node }) => !node.isDir && (contains(node.relPath) || contains(withoutRoot(shownPath(node.relPath)))),
    )
    .map(row => ({ ...row, depth: 0 }))
}
