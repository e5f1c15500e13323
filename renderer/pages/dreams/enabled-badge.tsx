import { useTranslation } from "react-i18next"
import { Badge } from "../../ui/badge.tsx"

interface EnabledBadgeProps {
  enabled: boolean | undefined
  "data-testid"?: string
}

export function EnabledBadge({ enabled, ...rest }: EnabledBadgeProps) {
  const { t } = useTranslation("common")
  return (
    <span {...rest} className="flex shrink-0">
      <Badge tone={enabled ? "ok" : "neutral"}>{t(enabled ? "status.enabled" : "status.disabled")}</Badge>
    </span>
  )
}
