import { isTextDiffable } from "../file-types.ts"
import type { PreviewFile } from "../preview-file.ts"
import type { PreviewKind } from "./kinds/kind.ts"

export type FileTab = "source" | "preview" | "changes"

/** Returns the views of a file in the order of their tabs, and the one to show first. */
export function tabsOf(
  kind: PreviewKind,
  file: PreviewFile,
  withChanges: boolean,
): { tabs: FileTab[]; first: FileTab } {
  const tabs: FileTab[] = []
  if (kind.View) tabs.push("preview")
  if (kind.hasSource) tabs.push("source")
  const isChanged = file.fullContent !== undefined || !!file.edits?.length
  if (withChanges && isChanged && isTextDiffable(file)) tabs.push("changes")
  return { tabs, first: kind.View ? "preview" : tabs.at(-1)! }
}
