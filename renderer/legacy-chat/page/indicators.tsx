import { useTranslation } from "react-i18next"
import { Spinner } from "../../ui/spinner.tsx"
import { WorkingDots } from "../../ui/working-dots.tsx"
import type { Indicator } from "../conversation/row-content.ts"

/** Shows what the agent is doing while no text arrives. */
export function IndicatorLine({ indicator }: { indicator: Indicator }) {
  const { t } = useTranslation("chat")
  if (indicator === "typing") {
    return (
      <p data-testid="chat-typing-indicator" className="flex h-[25px] items-center text-muted">
        <WorkingDots />
      </p>
    )
  }
  const [testId, text] =
    indicator === "image"
      ? ["chat-image-generating-indicator", t("imageGeneration.generating")]
      : ["chat-activity-indicator", t("legacyChat.processingResults")]
  return (
    <p role="status" data-testid={testId} className="flex h-[25px] items-center gap-2 text-[13px] text-muted">
      <Spinner />
      {text}
    </p>
  )
}
