import { useState } from "react"
import { useTranslation } from "react-i18next"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { Button } from "../../../ui/button.tsx"

/**
 * Returns why the accounts couldn't be loaded. During a retry, the last reason stays, so that the layout doesn't shift.
 */
export function useAccountsFailure(): string | null {
  const loading = useProvidersStore(providers => providers.loading)
  const error = useProvidersStore(providers => providers.error)
  const [shown, setShown] = useState(error)
  if (!loading && shown !== error) setShown(error)
  return loading ? shown : error
}

export function AccountsFailure({ reason }: { reason: string }) {
  const { t } = useTranslation("common")
  const loading = useProvidersStore(providers => providers.loading)
  const refresh = useProvidersStore(providers => providers.refreshProviderSnapshot)
  return (
    <div className="flex items-center justify-between gap-4 p-3.5">
      <p role="alert" className="min-w-0 text-[13px] text-danger wrap-anywhere">
        {reason}
      </p>
      <Button variant="outline" size="sm" busy={loading} onClick={refresh}>
        {t("actions.refresh")}
      </Button>
    </div>
  )
}
