import { useEffect, useRef, useState } from "react"
import type { OAuthCode } from "../../../../common/host-events.ts"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { hostEvents } from "../../../core/host/host-events.ts"
import { requireSuccess } from "../../../core/stores/require-success.ts"
import type { Subject } from "./subject.ts"

export type SignInState =
  { step: "idle" | "waiting" } | { step: "code"; code: OAuthCode } | { step: "failed"; reason: string }

/** The state of a sign-in on the provider's own page (OAuth). It is cancelled when the component unmounts. */
export function useProviderSignIn({ id, vendor }: Subject, onSignedIn: () => void) {
  const [state, setState] = useState<SignInState>({ step: "idle" })
  const isRunning = useRef(false)
  const finished = useRef(onSignedIn)
  useEffect(() => {
    finished.current = onSignedIn
  })

  useEffect(() => {
    const unsubscribers = [
      hostEvents.onOAuthCode(code => isRunning.current && setState({ step: "code", code })),
      hostEvents.onOAuthSuccess(() => {
        if (!isRunning.current) return
        isRunning.current = false
        finished.current()
      }),
      hostEvents.onOAuthError(({ message }) => {
        if (!isRunning.current) return
        isRunning.current = false
        setState({ step: "failed", reason: message })
      }),
    ]
    return () => {
      for (const unsubscribe of unsubscribers) unsubscribe()
      if (isRunning.current) cancelSignIn()
      isRunning.current = false
    }
  }, [])

  const start = async () => {
    isRunning.current = true
    setState({ step: "waiting" })
    const region = { "minimax-portal": "global", "minimax-portal-cn": "cn" } as const
    const request = { provider: vendor.id, accountId: id, region: region[vendor.id as keyof typeof region] }
    try {
      requireSuccess(await hostApi.providers.requestOAuth(request), "")
    } catch (error) {
      isRunning.current = false
      setState({ step: "failed", reason: errorMessage(error) })
    }
  }

  return { state, start }
}

function cancelSignIn() {
  hostApi.providers.cancelOAuth().catch(error => console.warn("The sign-in could not be cancelled:", error))
}
