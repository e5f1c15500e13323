import { Bot, Plus } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import type { ProviderAccount } from "../../../../common/provider-account.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { Button } from "../../../ui/button.tsx"
import { EmptyState } from "../../../ui/empty-state.tsx"
import { Section } from "../../../ui/section.tsx"
import { SkeletonRows } from "../../../ui/skeleton-rows.tsx"
import { AccountsFailure, useAccountsFailure } from "./accounts-failure.tsx"
import { DeleteAccountDialog } from "./delete-account-dialog.tsx"
import { ProviderAccountRow } from "./provider-account-row.tsx"
import { ProviderDialog } from "./provider-dialog.tsx"
import { storedAccount } from "./stored-account.ts"

/** Lists the accounts of model providers. The user can add accounts only here. */
export function ProvidersSection() {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  const accounts = useProvidersStore(providers => providers.accounts)
  const hasLoaded = useProvidersStore(providers => providers.hasLoaded)
  const failure = useAccountsFailure()
  // The gateway's configuration may have been edited since the accounts were loaded.
  useEffect(() => void useProvidersStore.getState().refreshProviderSnapshot(), [])
  const [toDelete, setToDelete] = useState<ProviderAccount | null>(null)
  const addButton = useRef<HTMLButtonElement>(null)

  // `opening` is the dialog's key: each opening mounts a new dialog, without any state of the previous one.
  const [dialog, setDialog] = useState<{ opening: number; isOpen: boolean; account?: ProviderAccount }>({
    opening: 0,
    isOpen: false,
  })
  const openDialog = (account?: ProviderAccount) =>
    setDialog(({ opening }) => ({ opening: opening + 1, isOpen: true, account }))
  const addFirst = () => {
    // The dialog returns the focus to where it was, and the button of the empty list will be gone by then.
    addButton.current?.focus()
    openDialog()
  }

  return (
    <Section
      title={t("title")}
      description={t("description")}
      action={
        <Button ref={addButton} variant="outline" size="sm" onClick={() => openDialog()}>
          <Plus size={14} aria-hidden /> {t("add")}
        </Button>
      }
    >
      {failure && <AccountsFailure reason={failure} />}
      {!hasLoaded && !failure && <SkeletonRows />}
      {hasLoaded && !failure && !accounts.length && (
        <EmptyState
          icon={Bot}
          title={t("empty.title")}
          action={<Button onClick={addFirst}>{t("empty.cta")}</Button>}
        >
          {t("empty.desc")}
        </EmptyState>
      )}
      {accounts.length > 0 && (
        <ul className="divide-y divide-line">
          {accounts.map(account => (
            <ProviderAccountRow
              key={account.id}
              account={account}
              onEdit={async () => openDialog(await storedAccount(account))}
              onDelete={() => setToDelete(account)}
            />
          ))}
        </ul>
      )}
      <ProviderDialog
        key={dialog.opening}
        open={dialog.isOpen}
        account={dialog.account}
        onClose={() => setDialog(current => ({ ...current, isOpen: false }))}
      />
      <DeleteAccountDialog
        account={toDelete}
        onClose={() => setToDelete(null)}
        onDeleted={() => addButton.current?.focus()}
      />
    </Section>
  )
}
