import { Check } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { KeyCheck } from "../../../../common/host/providers.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { translateMessage } from "../../../core/translate-message.ts"
import { announce } from "../../../ui/announce.ts"
import { Button } from "../../../ui/button.tsx"
import { Field } from "../../../ui/field.tsx"
import { LinkButton } from "../../../ui/link-button.tsx"
import { PasswordInput } from "../../../ui/password-input.tsx"
import type { FieldsProps } from "./name-and-url-fields.tsx"
import { openWebPage } from "./open-web-page.ts"
import { isUrlFault } from "./use-key-test.ts"

export function KeyField({ subject, form }: FieldsProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  const { draft, change, test, faultOf } = form
  const hasKey = useProvidersStore(({ statuses }) =>
    statuses.some(({ id, hasKey }) => id === subject.id && hasKey),
  )
  const { apiKeyUrl } = subject.vendor
  const refusalText = (check: KeyCheck) => {
    const { valid, authFailure, error } = check
    // An error in the URL is shown at the URL's own field.
    if (valid || isUrlFault(check)) return undefined
    const invalidKeyText = authFailure && t("toast.invalidKey")
    // Many providers only say "Invalid API key", which `invalidKeyText` says already.
    const saysMore = !invalidKeyText || !/^invalid api key\.?$/i.test(error ?? "")
    const reason = [invalidKeyText, saysMore && translateMessage(error ?? "")].filter(Boolean).join(": ")
    return reason || t("dialog.failed")
  }
  const { id, error: missingKeyText } = faultOf("apiKey")
  const getKeyLink = apiKeyUrl && (
    <LinkButton onClick={() => openWebPage(apiKeyUrl)}>{t("oauth.getApiKey")}</LinkButton>
  )
  const validateLabel = t("dialog.validate")
  const run = async () => {
    const { valid } = await test.run()
    if (valid) announce(`${validateLabel}: OK`)
  }
  const help = t(hasKey ? "dialog.replaceApiKeyHelp" : "dialog.apiKeyStored")

  return (
    <Field
      id={id}
      label={t(hasKey ? "dialog.replaceApiKey" : "dialog.apiKey")}
      error={
        missingKeyText ? (
          <>
            {missingKeyText} {getKeyLink}
          </>
        ) : (
          test.check && refusalText(test.check)
        )
      }
      help={
        <>
          {help} {getKeyLink}
        </>
      }
    >
      {control => (
        <div className="flex gap-2">
          <PasswordInput
            {...control}
            value={draft.apiKey}
            onChange={event => change({ apiKey: event.target.value })}
          />
          <Button
            variant="outline"
            busy={test.isRunning}
            disabled={!draft.apiKey.trim()}
            onClick={run}
            aria-label={validateLabel}
            // Text and check mark share one grid cell, so that the button and the field beside it keep their widths.
            className="[&>span]:grid [&>span]:*:[grid-area:1/1]"
          >
            <span className={test.check?.valid ? "invisible" : undefined}>{validateLabel}</span>
            {test.check?.valid && <Check size={16} aria-hidden className="justify-self-center text-ok" />}
          </Button>
        </div>
      )}
    </Field>
  )
}
