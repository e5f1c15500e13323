import type { FileEdit, PreviewFile } from "./preview-file.ts"

interface DiffSource {
  /** Null if the file is new. */
  original: string | null
  modified: string
}

/**
 * Removes a byte order mark and the carriage returns of Windows line ends. A file on the disk can have them, but the
 * agent's text doesn't, so every line would count as changed.
 */
const normalizeText = (text: string) => text.replace(/^\uFEFF/, "").replaceAll("\r\n", "\n")

/**
 * Returns the passages that an agent has replaced, before and after, or the whole text if the agent wrote the whole
 * file. Returns undefined if the chat contains neither.
 */
export function diffSource(file: PreviewFile): DiffSource | undefined {
  const passages = diffOfPassages(file.edits ?? [])
  return passages.original || passages.modified ? passages : diffOfWholeFile(file)
}

export function diffOfPassages(edits: readonly FileEdit[]) {
  const joined = (side: keyof FileEdit) => edits.map(edit => normalizeText(edit[side])).join("\n\n")
  return { original: joined("old"), modified: joined("new") }
}

export function diffOfWholeFile({ fullContent, baseline, action }: PreviewFile): DiffSource | undefined {
  if (fullContent === undefined) return undefined
  const modified = normalizeText(fullContent)
  if (baseline?.status === "ok") return { original: normalizeText(baseline.content), modified }
  const isNew = baseline ? baseline.status === "missing" : action === "created"
  return isNew ? { original: null, modified } : undefined
}
