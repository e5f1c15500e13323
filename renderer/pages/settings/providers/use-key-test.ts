import { useRef, useState } from "react"
import type { KeyCheck } from "../../../../common/host/providers.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import type { AccountDraft } from "./account-draft.ts"
import type { Subject } from "./subject.ts"

interface Test {
  /** Identifies the vendor, key, URL and protocol that were tested. The result holds for no others. */
  testedInput: string
  pendingCheck: Promise<KeyCheck>
  check?: KeyCheck
}

/** Whether the test failed because of the URL. No model service has responded, so the key may be valid. */
export const isUrlFault = ({ obstacle }: KeyCheck) => obstacle === "noService" || obstacle === "webPage"

/** Tests the key in the dialog with a request to the provider. */
export function useKeyTest({ kind, vendor, account }: Subject, draft: AccountDraft) {
  const [shown, setShown] = useState<Test | null>(null)
  const latestTest = useRef<Test | null>(null)

  const apiKey = draft.apiKey.trim()
  const options = {
    baseUrl: draft.baseUrl.trim() || vendor.providerConfig?.baseUrl,
    apiProtocol: kind === "custom" ? draft.apiProtocol : undefined,
  }
  const testedInput = JSON.stringify([vendor.id, apiKey, options])
  const current = shown?.testedInput === testedInput ? shown : null

  const run = (): Promise<KeyCheck> => {
    if (latestTest.current?.testedInput === testedInput && !latestTest.current.check)
      return latestTest.current.pendingCheck
    const { validateAccountApiKey } = useProvidersStore.getState()
    const pendingCheck = validateAccountApiKey(account?.id ?? vendor.id, apiKey, options)
    const test: Test = { testedInput, pendingCheck }
    latestTest.current = test
    setShown(test)
    return test.pendingCheck.then(check => {
      test.check = check
      if (latestTest.current === test) setShown({ ...test })
      return check
    })
  }

  return { check: current?.check, isRunning: current !== null && !current.check, run }
}
