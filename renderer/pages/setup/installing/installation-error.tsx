import { CircleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"
import { translateReason } from "../../../core/translate-reason.ts"
import { LinkButton } from "../../../ui/link-button.tsx"
import { IconColumn } from "../step-intro.tsx"

export function InstallationError({ error }: { error: string }) {
  const { t } = useTranslation("setup")
  return (
    <div
      role="alert"
      className="flex max-h-[192px] gap-[12px] overflow-y-auto bg-danger-soft px-[14px] py-[12px]"
    >
      <IconColumn>
        <CircleAlert size={18} className="text-danger" />
      </IconColumn>
      <div className="min-w-0 text-[13px]">
        <div className="font-medium">{t("installing.error")}</div>
        <p className="my-1 text-pretty whitespace-pre-wrap font-mono text-[12px] leading-[17px] wrap-anywhere">
          {translateReason(error, "setup")}
        </p>
        <LinkButton onClick={() => location.reload()}>{t("installing.restart")}</LinkButton>
      </div>
    </div>
  )
}
