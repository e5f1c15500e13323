import { useTranslation } from "react-i18next"
import type { ProviderApiProtocol } from "../../../../common/provider-account.ts"
import { Disclosure } from "../../../ui/disclosure.tsx"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import { Select } from "../../../ui/select.tsx"
import { AdvancedFields } from "./advanced-fields.tsx"
import { KeyField } from "./key-field.tsx"
import { BaseUrlField, type FieldsProps, NameField } from "./name-and-url-fields.tsx"

export function AccountFields({ subject, form }: FieldsProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  const { draft, change, faultOf } = form
  const { kind, vendor } = subject
  const isAdvancedFaulty = Boolean(faultOf("userAgent").error || (kind === "key" && faultOf("baseUrl").error))
  return (
    <>
      {kind === "custom" && <NameField subject={subject} form={form} />}
      {(kind === "custom" || kind === "ollama") && <BaseUrlField subject={subject} form={form} />}
      {kind === "custom" && (
        <Field label={t("dialog.protocol")}>
          {control => (
            <Select<ProviderApiProtocol>
              {...control}
              value={draft.apiProtocol}
              onChange={apiProtocol => change({ apiProtocol })}
              options={[
                { value: "openai-completions", label: t("protocols.openaiCompletions") },
                { value: "openai-responses", label: t("protocols.openaiResponses") },
                { value: "anthropic-messages", label: t("protocols.anthropic") },
              ]}
            />
          )}
        </Field>
      )}
      {(kind === "custom" || kind === "key") && <KeyField subject={subject} form={form} />}
      <Field {...faultOf("model")} label={t("dialog.modelId")}>
        {control => (
          <Input
            {...control}
            value={draft.model}
            placeholder={vendor.modelIdPlaceholder}
            onChange={event => change({ model: event.target.value })}
          />
        )}
      </Field>
      <Disclosure label={t("dialog.advancedConfig")} forceOpen={isAdvancedFaulty}>
        <AdvancedFields subject={subject} form={form} />
      </Disclosure>
    </>
  )
}
