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
    if (valid || isUrlFault(check)) return undefined
    const kind = authFailure && t("toast.invalidKey")
    // Many providers only say "Invalid API key", which `kind` says already.
    const saysMore = !kind || !/^invalid api key\.?$/i.test(error ?? "")
    const reason = [kind, saysMore && translateMessage(error ?? "")].filter(Boolean).join(": ")
    return reason || t("dialog.failed")
  }
  const { id, error: missing } = faultOf("apiKey")
  const getKey = apiKeyUrl && (
    <LinkButton onClick={() => openWebPage(apiKeyUrl)}>{t("oauth.getApiKey")}</LinkButton>
  )
  const validate = t("dialog.validate")
  const run = async () => {
    const { valid } = await test.run()
    if (valid) announce(`${validate}: OK`)
  }
  const help = t(hasKey ? "dialog.replaceApiKeyHelp" : "dialog.apiKeyStored")

  return (
    <Field
      id={id}
      label={t(hasKey ? "dialog.replaceApiKey" : "dialog.apiKey")}
      error={
        missing ? (
          <>
            {missing} {getKey}
          </>
        ) : (
          test.check && refusalText(test.check)
        )
      }
      help={
        <>
          {help} {getKey}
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
            aria-label={validate}
            // Text and check mark share one grid cell, so that the button and the field beside it keep their widths.
            className="[&>span]:grid [&>span]:*:[grid-area:1/1]"
          >
            <span className={test.check?.valid ? "invisible" : undefined}>{validate}</span>
            {test.check?.valid && <Check size={16} aria-hidden className="justify-self-center text-ok" />}
          </Button>
        </div>
      )}
    </Field>
  )
}
