import { useEffect, useMemo } from "react"
import { useTranslation } from "react-i18next"
import { useArtifactPanelStore } from "../artifact-panel-store.ts"
import { EmptyMessage } from "../empty-message.tsx"
import { FilePreviewBody } from "../preview/file-preview-body.tsx"
import type { PreviewFile } from "../preview-file.ts"

interface MessageChangesProps {
  files: readonly PreviewFile[]
  isShown: boolean
}

/** Shows the changes in the legacy chat, one file at a time. Begins with the file that was changed last. */
export function MessageChanges({ files, isShown }: MessageChangesProps) {
  const { t } = useTranslation("chat")
  const focusedFile = useArtifactPanelStore(panel => panel.focusedFile)
  const newest = useMemo(() => newestOf(files), [files])
  useEffect(() => {
    if (!isShown || focusedFile || !newest) return
    const { lastSeenIndex, ...file } = newest
    useArtifactPanelStore.getState().setFocusedFile(file)
  }, [isShown, focusedFile, newest])

  if (focusedFile) {
    return <FilePreviewBody key={focusedFile.filePath} file={focusedFile} mode="diff" compact />
  }
  return <EmptyMessage text={t(`artifactPanel.changes.${newest ? "selectFileHint" : "empty"}`)} />
}

/** Of several files with the same index, returns the last one in the list. */
const newestOf = (files: readonly PreviewFile[]): PreviewFile | undefined =>
  files.reduce<PreviewFile | undefined>(
    (newest, file) => ((file.lastSeenIndex ?? 0) >= (newest?.lastSeenIndex ?? 0) ? file : newest),
    undefined,
  )
