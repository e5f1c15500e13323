import { CircleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"

export function EnvironmentIssue() {
  const { t } = useTranslation("setup")
  return (
    <div role="alert" className="flex flex-1 items-center gap-[12px] bg-danger-soft px-[14px] py-[12px]">
      <CircleAlert size={18} aria-hidden className="shrink-0 text-danger" />
      <div>
        <div className="font-medium">{t("runtime.issue.title")}</div>
        <div className="mt-0.5 text-[13px] text-muted">{t("runtime.issue.desc")}</div>
      </div>
    </div>
  )
}
