import { useTranslation } from "react-i18next"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import { PasswordInput } from "../../../ui/password-input.tsx"
import type { ChannelConfigField, ChannelType } from "../catalog.ts"
import { useMetaText } from "../use-meta-text.ts"

interface ConfigFieldProps {
  channelType: ChannelType
  field: ChannelConfigField
  value: string
  onChange: (value: string) => void
}

export function ConfigField({ channelType, field, value, onChange }: ConfigFieldProps) {
  const { t } = useTranslation("channels", { keyPrefix: "dialog" })
  const { fieldText } = useMetaText(channelType)
  const hints = [
    field.hasHint && fieldText(field, "description"),
    field.allowsTools && t("allowsTools"),
    field.envVar && t("envVar", { var: field.envVar }),
  ].filter(Boolean)
  const Control = field.isSecret ? PasswordInput : Input
  return (
    <Field label={fieldText(field, "label")} required={field.required} help={hints.join(" ")}>
      {control => (
        <Control
          {...control}
          autoComplete="off"
          spellCheck={false}
          aria-required={field.required}
          placeholder={fieldText(field, "placeholder")}
          value={value}
          onChange={event => onChange(event.target.value)}
        />
      )}
    </Field>
  )
}
