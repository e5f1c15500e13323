import type { PreviewFile } from "../preview-file.ts"

interface DiffSource {
  /** Null for a file that wasn't there before. */
  original: string | null
  modified: string
}

const withLineFeeds = (text: string) => text.replaceAll("\r\n", "\n")

/** What an agent did to a file, as far as the chat tells. Nothing when it doesn't. */
export function diffSource({ edits, fullContent, baseline, action }: PreviewFile): DiffSource | undefined {
  if (edits?.length) {
    const joined = (side: "old" | "new") => edits.map(edit => withLineFeeds(edit[side] ?? "")).join("\n\n")
    const snippet = { original: joined("old"), modified: joined("new") }
    if (snippet.original || snippet.modified) return snippet
  }
  if (fullContent === undefined) return undefined
  const modified = withLineFeeds(fullContent)
  if (baseline?.status === "ok") return { original: withLineFeeds(baseline.content), modified }
  const isNew = baseline ? baseline.status === "missing" : action === "created"
  return isNew ? { original: null, modified } : undefined
}
