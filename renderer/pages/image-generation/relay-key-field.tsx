/*
 * Renders the password input for the service's API key, with a label, badge and help that depend
 * on whether a key is stored. The stored key is never put into the form, so the input starts empty
 * and `change` records just what the user types.
 */
import { useTranslation } from "react-i18next"
import { Badge } from "../../ui/badge.tsx"
import { Field } from "../../ui/field.tsx"
import { PasswordInput } from "../../ui/password-input.tsx"
import { hasOwnKey } from "./image-form.ts"
import type { ImageSettings } from "./use-image-settings.ts"

export function RelayKeyField({ imageSettings }: { imageSettings: ImageSettings }) {
  const { t } = useTranslation(["dashboard", "settings"])
  const { settings, form, faultOf, change, keyField } = imageSettings
  // Broader than `hasOwnKey`, which picks the placeholder. With a configured key of the provider
  // "openai", the badge appears, yet the placeholder is the one for entering a key, in line with
  // `findFault`, which still requires one.
  const isStored = settings?.openAiRelay.apiKeyConfigured ?? false
  return (
    <Field
      {...faultOf("apiKey")}
      label={
        <>
          {t(isStored ? "settings:aiProviders.dialog.replaceApiKey" : "imageGeneration.openAiRelay.apiKey")}{" "}
          {isStored && <Badge tone="ok">{t("settings:aiProviders.card.configured")}</Badge>}
        </>
      }
      help={
        <>
          <span data-testid="image-generation-api-key-status">
            {t(`settings:aiProviders.dialog.${isStored ? "apiKeyConfigured" : "apiKeyMissing"}`)}
          </span>{" "}
          <span data-testid="image-generation-api-key-help">
            {t("settings:aiProviders.dialog.apiKeyStored")}
          </span>
        </>
      }
    >
      {control => (
        <PasswordInput
          key={keyField}
          {...control}
          data-testid="image-generation-relay-api-key"
          placeholder={
            settings && hasOwnKey(settings)
              ? t("settings:aiProviders.dialog.replaceApiKeyHelp")
              : t("imageGeneration.openAiRelay.apiKeyPlaceholder")
          }
          value={form.apiKey}
          onChange={event => change({ apiKey: event.target.value })}
        />
      )}
    </Field>
  )
}
