import { ExternalLink } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import type { OAuthCode } from "../../../../common/host-events.ts"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { requireSuccess } from "../../../core/stores/require-success.ts"
import { Button } from "../../../ui/button.tsx"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import { openWebPage } from "./open-web-page.ts"

/** For a sign-in whose browser can't return to the application: the user pastes the URL on which it ended. */
export function PastedCode({ request }: { request: Extract<OAuthCode, { mode: "manual" }> }) {
  const { t } = useTranslation(["settings", "common"])
  const [code, setCode] = useState("")
  const [isSent, setSent] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  const send = async () => {
    if (isSent || !code.trim()) return
    setSent(true)
    setFailure(null)
    try {
      requireSuccess(await hostApi.providers.submitOAuth({ code }), "")
    } catch (error) {
      setFailure(errorMessage(error))
      setSent(false)
    }
  }

  return (
    <form
      className="flex flex-col items-start gap-3 self-stretch"
      onSubmit={event => {
        event.preventDefault()
        send()
      }}
    >
      <Field label={request.message} error={failure} className="self-stretch">
        {control => <Input {...control} value={code} onChange={event => setCode(event.target.value)} />}
      </Field>
      <div className="flex gap-2">
        <Button type="submit" busy={isSent} disabled={!code.trim()}>
          {t("common:actions.confirm")}
        </Button>
        <Button variant="outline" onClick={() => openWebPage(request.authorizationUrl)}>
          <ExternalLink size={14} aria-hidden /> {t("aiProviders.oauth.openLoginPage")}
        </Button>
      </div>
    </form>
  )
}
