import { Check as CheckMark, X } from "lucide-react"
import { useTranslation } from "react-i18next"
import { cx } from "../../../ui/cx.ts"
import { Spinner } from "../../../ui/spinner.tsx"
import { Tooltip } from "../../../ui/tooltip.tsx"
import type { Check } from "./check.ts"

const looks = {
  checking: { icon: <Spinner />, ink: "text-warn" },
  success: { icon: <CheckMark size={15} aria-hidden className="shrink-0" />, ink: "text-ok" },
  error: { icon: <X size={15} aria-hidden className="shrink-0" />, ink: "text-danger" },
}

const maxLength = 30

export function CheckStatus({ check: { status, message }, wrap }: { check: Check; wrap?: boolean }) {
  const { t } = useTranslation("setup")
  const { icon, ink } = looks[status]
  const isTruncated = status === "error" && !wrap && message.length > maxLength
  return (
    <div
      role="status"
      className={cx(
        "ml-auto flex max-w-[60%] shrink-0 items-center gap-1.5 text-right text-[13px] leading-[21px]",
        ink,
      )}
    >
      {icon}
      <span className="min-w-0 wrap-anywhere">
        {isTruncated
          ? message.slice(0, maxLength)
          : message || (status === "checking" && t("runtime.status.checking"))}
        {isTruncated && (
          <Tooltip label={message}>
            <button type="button" className="rounded-sm">
              ...
            </button>
          </Tooltip>
        )}
      </span>
    </div>
  )
}
