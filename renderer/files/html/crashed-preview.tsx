import { CircleX } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { EmptyState } from "../../ui/empty-state.tsx"

/** Shown in place of an HTML file whose process has ended. */
export function CrashedPreview({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation("chat")
  return (
    <div role="alert" className="flex h-full items-center justify-center overflow-auto bg-surface">
      <EmptyState
        icon={CircleX}
        title={t("filePreview.html.crashed")}
        action={
          <Button size="sm" onClick={onRetry}>
            {t("filePreview.actions.retry")}
          </Button>
        }
      />
    </div>
  )
}
