import i18next from "i18next"
import { toast } from "sonner"
import { errorMessage } from "../../../core/errors.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { type AccountDraft, accountChanges, accountOf } from "./account-draft.ts"
import type { Subject } from "./subject.ts"

/** Saves the dialog's fields. The first account becomes the default. */
export async function saveAccount(subject: Subject, draft: AccountDraft): Promise<void> {
  const apiKey = draft.apiKey.trim() || undefined
  const { createAccount, updateAccount } = useProvidersStore.getState()
  if (subject.account) {
    const changes = accountChanges(subject, draft)
    if (apiKey || Object.keys(changes).length) await updateAccount(subject.id, changes, apiKey)
    return
  }
  await createAccount(accountOf(subject, draft), apiKey)
  if (!useProvidersStore.getState().defaultAccountId) await makeDefault(subject.id)
}

export async function makeDefault(accountId: string): Promise<void> {
  try {
    await useProvidersStore.getState().setDefaultAccount(accountId)
  } catch (error) {
    toast.error(i18next.t("settings:aiProviders.toast.failedDefault"), { description: errorMessage(error) })
  }
}
