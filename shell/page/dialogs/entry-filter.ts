import type { FileDialogMode, FolderEntry } from "./dialog-messages.ts"

interface EntryFilter {
  mode: FileDialogMode
  hiddenToo: boolean
  /** Without the dot. "*" stands for any extension. */
  extensions: string[]
}

/** Whether the dialog lists this entry. */
export function matchesFilter(
  { name, isFolder }: FolderEntry,
  { mode, hiddenToo, extensions }: EntryFilter,
): boolean {
  if (name.startsWith(".") && !hiddenToo) return false
  if (isFolder || mode === "folders") return isFolder
  return extensions.some(
    extension => extension === "*" || name.toLowerCase().endsWith(`.${extension.toLowerCase()}`),
  )
}
