import { Check, Minus, X } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Spinner } from "../../ui/spinner.tsx"
import type { AcpToolStatus } from "../timeline/types.ts"

const icons = {
  completed: <Check size={14} aria-hidden className="text-ok" />,
  failed: <X size={14} aria-hidden className="text-danger" />,
  pending: <Minus size={14} aria-hidden />,
  running: <Spinner className="size-3! text-accent" />,
}

export function ToolStatus({ status }: { status: AcpToolStatus }) {
  const { t } = useTranslation("chat")
  return (
    <span className="flex shrink-0 items-center gap-1.5 text-[12px] text-faint">
      {t(`acp.${status}`)}
      {icons[status]}
    </span>
  )
}
