import { CloudOff } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Button } from "../../../ui/button.tsx"
import { Callout } from "../../../ui/callout.tsx"
import { EmptyState } from "../../../ui/empty-state.tsx"
import type { LumarixRequestError } from "../../platform-request.ts"

interface RecordsFailureProps {
  error: LumarixRequestError
  /** The rows of an earlier response, which stay visible. */
  rows: readonly unknown[] | null
  isLoading: boolean
  onRefresh: () => void
}

/** Says why a list is missing or outdated. */
export function RecordsFailure({ error, rows, isLoading, onRefresh }: RecordsFailureProps) {
  const { t } = useTranslation(["dashboard", "common"])
  const text = error.status === 0 ? t("account.unreachable") : error.message
  const refresh = (
    <Button variant="outline" size="sm" busy={isLoading} onClick={onRefresh}>
      {t("common:actions.refresh")}
    </Button>
  )
  if (!rows?.length) return <EmptyState icon={CloudOff} title={text} action={refresh} />
  return <Callout tone="warn" title={text} action={refresh} className="m-2 items-center!" />
}
