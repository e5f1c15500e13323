import type { FileEdit, PreviewFile } from "./preview-file.ts"

interface DiffSource {
  /** Null for a file that wasn't there before. */
  original: string | null
  modified: string
}

/** Agents leave out what a file keeps by itself: its Windows line ends and its byte order mark. */
const asWritten = (text: string) => text.replace(/^\uFEFF/, "").replaceAll("\r\n", "\n")

/** What an agent did to a file, as far as the chat tells. Nothing when it doesn't. */
export function diffSource(file: PreviewFile): DiffSource | undefined {
  const passages = diffOfPassages(file.edits ?? [])
  return passages.original || passages.modified ? passages : diffOfWholeFile(file)
}

export function diffOfPassages(edits: readonly FileEdit[]) {
  const joined = (side: keyof FileEdit) => edits.map(edit => asWritten(edit[side])).join("\n\n")
  return { original: joined("old"), modified: joined("new") }
}

export function diffOfWholeFile({ fullContent, baseline, action }: PreviewFile): DiffSource | undefined {
  if (fullContent === undefined) return undefined
  const modified = asWritten(fullContent)
  if (baseline?.status === "ok") return { original: asWritten(baseline.content), modified }
  const isNew = baseline ? baseline.status === "missing" : action === "created"
  return isNew ? { original: null, modified } : undefined
}
