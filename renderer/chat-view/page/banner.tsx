import { type LucideIcon, X } from "lucide-react"
import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"

interface BannerProps {
  icon: LucideIcon
  tone: "warn" | "danger"
  title: string
  message?: string
  /** Buttons. */
  children?: ReactNode
  onDismiss?: () => void
  "data-testid": string
}

const tones = {
  warn: { box: "bg-warn-soft", icon: "text-warn" },
  danger: { box: "bg-danger-soft", icon: "text-danger" },
}

export function Banner({ icon: Icon, tone, title, message, children, onDismiss, ...rest }: BannerProps) {
  const { t } = useTranslation("chat")
  return (
    <section
      {...rest}
      role="alert"
      className={cx(
        "flex items-start gap-2.5 rounded-[10px] border border-line px-3 py-2.5 text-[13px] shadow-card",
        tones[tone].box,
      )}
    >
      <Icon size={16} aria-hidden className={cx("mt-[2px] shrink-0", tones[tone].icon)} />
      <div className="min-w-0 flex-1">
        <h2 className="font-medium">{title}</h2>
        {message && (
          <p className="max-h-[8rem] overflow-y-auto whitespace-pre-wrap text-muted wrap-anywhere">
            {message}
          </p>
        )}
        {children && <div className="mt-2 flex flex-wrap gap-1.5 empty:hidden">{children}</div>}
      </div>
      {onDismiss && <IconButton small icon={X} label={t("acp.dismiss")} onClick={onDismiss} />}
    </section>
  )
}
