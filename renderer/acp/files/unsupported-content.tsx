import { useTranslation } from "react-i18next"

/** The placeholder for something that can't be shown. */
export function UnsupportedContent({ message }: { message?: string }) {
  const { t } = useTranslation("chat")
  return (
    <div className="rounded-[10px] border border-line px-3 py-2 text-[13px]">
      <p className="font-medium text-muted">{t("acp.unsupportedContent")}</p>
      {message && <p className="mt-0.5 text-faint wrap-anywhere">{message}</p>}
    </div>
  )
}
