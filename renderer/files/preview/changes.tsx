import { FileDiff } from "lucide-react"
import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { EmptyState } from "../../ui/empty-state.tsx"
import { diffSource } from "../diff-source.ts"
import { CodeDiffViewer } from "../editor/code-diff-viewer.tsx"
import type { PreviewFile } from "../preview-file.ts"

export function Changes({ file }: { file: PreviewFile }) {
  const { t } = useTranslation("chat")
  const source = useMemo(() => diffSource(file), [file])
  if (source) return <CodeDiffViewer filePath={file.filePath} {...source} isWhole={!file.edits?.length} />
  return (
    <div className="flex h-full items-center justify-center">
      <EmptyState icon={FileDiff} title={t("filePreview.diff.unavailable")}>
        {t("filePreview.diff.unavailableHint")}
      </EmptyState>
    </div>
  )
}
