import { CircleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"
import { LinkButton } from "../../../ui/link-button.tsx"
import { IconColumn } from "../step-intro.tsx"

/** So the main process consoles (`main/features/python/find-uv.ts`). */
const worksWithout = "Chats work without it. Skills that need Python will work once uv is installed."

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
        <p className="my-1 whitespace-pre-wrap font-mono text-[12px] leading-[17px] wrap-anywhere">
          {error.replace(worksWithout, t("installing.worksWithout"))}
        </p>
        <LinkButton onClick={() => location.reload()}>{t("installing.restart")}</LinkButton>
      </div>
    </div>
  )
}
