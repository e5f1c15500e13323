import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { errorMessage } from "../../../core/errors.ts"
import { useFormErrors } from "../../../ui/use-form-errors.ts"
import { type AccountDraft, draftOf, faultyField } from "./account-draft.ts"
import { saveAccount } from "./save-account.ts"
import type { Subject } from "./subject.ts"
import { isUrlFault, useKeyTest } from "./use-key-test.ts"

export type AccountForm = ReturnType<typeof useAccountForm>

/** The state of the dialog's second step: its fields, the test of the key, and saving. `onSaved` closes the dialog. */
export function useAccountForm(subject: Subject, onSaved: () => void) {
  // By account or vendor. If the user goes back and chooses the same vendor again, the fields are still filled in.
  const [drafts, setDrafts] = useState<Record<string, AccountDraft>>({})
  const draftKey = subject.account?.id ?? `new ${subject.vendor.id}`
  const draft = drafts[draftKey] ?? draftOf(subject)
  const test = useKeyTest(subject, draft)
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  const faulty = faultyField(subject, draft)
  const faults = useFormErrors<"baseUrl" | "model" | "userAgent" | "apiKey">({
    baseUrl: faulty === "baseUrl" && t("dialog.baseUrlInvalid"),
    model: faulty === "model" && t("toast.modelRequired"),
    userAgent: faulty === "userAgent" && t("dialog.userAgentInvalid"),
    apiKey: faulty === "apiKey" && t("dialog.apiKeyMissing"),
  })
  const faultOf: typeof faults.of = name => {
    const fault = faults.of(name)
    const isFound = name === "baseUrl" && test.check && isUrlFault(test.check)
    return isFound ? { ...fault, error: fault.error || test.check?.error } : fault
  }
  const [phase, setPhase] = useState<"testing" | "saving" | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const lastAttempt = useRef(0)

  /** Cancels the saving while the key is still being tested. */
  const cancelAttempt = () => {
    lastAttempt.current++
    setPhase(null)
  }
  const leave = () => {
    cancelAttempt()
    faults.mark()
    setFailure(null)
  }
  useEffect(() => () => void lastAttempt.current++, [])

  const change = (fields: Partial<AccountDraft>) => {
    if (phase === "testing") cancelAttempt()
    setDrafts({ ...drafts, [draftKey]: { ...draft, ...fields } })
  }

  const submit = async () => {
    if (phase) return
    setFailure(null)
    if (faults.find()) return
    const attempt = ++lastAttempt.current
    if (draft.apiKey.trim() && !test.check) {
      setPhase("testing")
      const check = await test.run()
      if (attempt !== lastAttempt.current) return
      if (!check.valid) {
        // Only moves the focus there: the error text comes from the test.
        faults.mark(isUrlFault(check) ? "baseUrl" : "apiKey")
        return setPhase(null)
      }
    }
    setPhase("saving")
    try {
      await saveAccount(subject, draft)
      onSaved()
    } catch (error) {
      setFailure(errorMessage(error))
    }
    setPhase(null)
  }

  return {
    draft,
    change,
    test,
    faultOf,
    phase,
    failure,
    submit,
    leave,
  }
}
