import { useTranslation } from "react-i18next"

/** Stands above the first reply for which the agent had a summary in place of the earlier messages. */
export function SummaryLine() {
  const { t } = useTranslation("chat")
  return (
    <p data-testid="chat-summary-line" className="py-[3.5px] text-[12px] text-muted leading-[18px]">
      {t("summedUp")}
    </p>
  )
}
