import { Download, PackageCheck, X } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { IconButton } from "../../ui/icon-button.tsx"

export type UpdateToastVariant = "available" | "downloaded"

interface UpdateToastCardProps {
  variant: UpdateToastVariant
  version: string
  onPrimaryAction: () => void
  onDismiss: () => void
}

export function UpdateToastCard({ variant, version, onPrimaryAction, onDismiss }: UpdateToastCardProps) {
  const { t } = useTranslation("settings", { keyPrefix: "updates" })
  const { icon: Icon, action } = {
    available: { icon: Download, action: t("action.download") },
    downloaded: { icon: PackageCheck, action: t("action.install") },
  }[variant]
  return (
    <div
      role="status"
      className="relative w-[250px] max-w-[calc(100vw-2rem)] rounded-xl border border-line bg-surface p-3 text-[13px] text-ink shadow-card"
    >
      <div className="px-5 text-center text-balance font-semibold">{t(`toast.${variant}Title`)}</div>
      <div className="absolute top-2 right-2">
        <IconButton small icon={X} label={t("action.later")} onClick={onDismiss} />
      </div>
      <p className="mt-1.5 text-pretty text-muted">{t(`toast.${variant}Description`, { version })}</p>
      <div className="mt-3 flex flex-wrap-reverse justify-end gap-1.5">
        <Button size="sm" variant="ghost" onClick={onDismiss}>
          {t("action.later")}
        </Button>
        <Button size="sm" onClick={onPrimaryAction}>
          <Icon size={14} aria-hidden />
          {action}
        </Button>
      </div>
    </div>
  )
}
