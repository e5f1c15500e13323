import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { Button } from "../../../ui/button.tsx"
import { Callout } from "../../../ui/callout.tsx"
import { Spinner } from "../../../ui/spinner.tsx"
import { PastedCode } from "./pasted-code.tsx"
import { SignInCode } from "./sign-in-code.tsx"
import type { Subject } from "./subject.ts"
import { type SignInState, useProviderSignIn } from "./use-provider-sign-in.ts"

interface ProviderSignInProps {
  subject: Subject
  onSignedIn: () => void
}

export function ProviderSignIn({ subject, onSignedIn }: ProviderSignInProps) {
  const { state, start } = useProviderSignIn(subject, onSignedIn)
  const content = useRef<HTMLDivElement>(null)
  // Moves the focus to the new step, since the button that had it is gone.
  useEffect(() => {
    if (state.step === "idle" || document.activeElement?.matches("input, textarea")) return
    content.current?.querySelector<HTMLElement>("input, button")?.focus()
  }, [state])
  return (
    <div ref={content} className="flex flex-col items-start gap-3">
      <Step state={state} vendor={subject.vendor} start={start} />
    </div>
  )
}

interface StepProps extends Pick<Subject, "vendor"> {
  state: SignInState
  start: () => void
}

function Step({ state, vendor, start }: StepProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders.oauth" })
  switch (state.step) {
    case "idle":
      if (!vendor.canSignIn) return <p className="text-muted">{t("browserFlowUnavailable")}</p>
      return (
        <>
          <p>{t("loginPrompt")}</p>
          <Button onClick={start}>{t("loginButton")}</Button>
        </>
      )
    case "waiting":
      return <Waiting>{t(vendor.id === "openai" ? "waiting" : "requestingCode")}</Waiting>
    case "code":
      if ("mode" in state.code) return <PastedCode request={state.code} />
      return (
        <>
          <SignInCode code={state.code} />
          <Waiting>{t("waitingApproval")}</Waiting>
        </>
      )
    case "failed":
      return (
        <>
          <Callout tone="danger" title={t("authFailed")} className="self-stretch">
            {state.reason}
          </Callout>
          <Button onClick={start}>{t("tryAgain")}</Button>
        </>
      )
  }
}

const Waiting = ({ children }: { children: string }) => (
  <p role="status" className="flex items-center gap-2 text-[13px] text-muted">
    <Spinner />
    {children}
  </p>
)
