import { FileExclamationPoint, FileQuestionMark, type LucideIcon, TriangleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { FileFailure } from "../../../common/host/files.ts"
import { errorMessage } from "../../core/errors.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { Button } from "../../ui/button.tsx"
import { EmptyState } from "../../ui/empty-state.tsx"
import { isNamedByPath, type PreviewFile } from "../preview-file.ts"
import { revealPath } from "../reveal-path.ts"
import { confirmAndOpen } from "./confirm-and-open.ts"
import type { PreviewKind } from "./kinds/kind.ts"
import { useProblemText } from "./problem-text.ts"

const icons: Record<string, LucideIcon> = {
  outsideSandbox: TriangleAlert,
  notFound: FileQuestionMark,
}
/** The errors after which another program may still be able to open the file. */
const opensElsewhere = ["unsupported", "noPreview", "tooLarge", "binary", "password"]

interface ProblemProps {
  file: PreviewFile
  kind: PreviewKind
  failure: FileFailure
}

/** Replaces a file that can't be shown: says why, and offers other ways to open it. */
export function Problem({ file, kind, failure }: ProblemProps) {
  const { t } = useTranslation("chat")
  const { title, hint } = useProblemText(kind, failure)
  const open = () =>
    confirmAndOpen(file, failure.size).catch(error =>
      toast.error(t("filePreview.errors.openFailed", { error: translateMessage(errorMessage(error)) })),
    )
  return (
    <div className="flex h-full items-center justify-center overflow-auto">
      <EmptyState
        icon={icons[failure.error] ?? FileExclamationPoint}
        title={title}
        action={
          <div className="flex flex-wrap justify-center gap-2">
            {opensElsewhere.includes(failure.error) && (
              <Button size="sm" onClick={open}>
                {t("filePreview.actions.openDirectly")}
              </Button>
            )}
            {isNamedByPath(file) && (
              <Button size="sm" variant="outline" onClick={() => revealPath(file.filePath)}>
                {t("filePreview.actions.openInFinder")}
              </Button>
            )}
          </div>
        }
      >
        {hint}
      </EmptyState>
    </div>
  )
}
