import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"

export interface NoteRow {
  node: KnowledgeEntry
  depth: number
  /** True for every folder: they are always open. */
  isExpanded: boolean
}

export function treeRows(entries: KnowledgeEntry[], depth = 0, rows: NoteRow[] = []): NoteRow[] {
  for (const node of entries) {
    rows.push({ node, depth, isExpanded: node.isDir })
    if (node.children) treeRows(node.children, depth + 1, rows)
  }
  return rows
}

/** File names on Macs can have an "ü" as two characters, while people type it as one. */
const normalizeText = (text: string) => text.normalize("NFC").toLowerCase()

/**
 * Returns the notes whose path contains the query, either on disk or as shown. Folders are left out. An empty query
 * returns all rows.
 */
export function findRows(rows: NoteRow[], query: string, shownPath: (relPath: string) => string): NoteRow[] {
  const text = normalizeText(query.trim())
  if (!text) return rows
  const contains = (path: string) => normalizeText(path).includes(text)
  const withoutRoot = (path: string) => path.slice(path.indexOf("/"))
  return rows
    .filter(
      ({ node }) => !node.isDir && (contains(node.relPath) || contains(withoutRoot(shownPath(node.relPath)))),
    )
    .map(row => ({ ...row, depth: 0 }))
}
