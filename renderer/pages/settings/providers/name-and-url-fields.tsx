import { useTranslation } from "react-i18next"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import { nameFor } from "./account-draft.ts"
import type { Subject } from "./subject.ts"
import type { AccountForm } from "./use-account-form.ts"

export interface FieldsProps {
  subject: Subject
  form: AccountForm
}

export function NameField({ subject, form: { draft, change } }: FieldsProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  return (
    <Field label={t("dialog.displayName")}>
      {control => (
        <Input
          {...control}
          value={draft.label}
          placeholder={nameFor(subject, draft)}
          onChange={event => change({ label: event.target.value })}
        />
      )}
    </Field>
  )
}

export function BaseUrlField({ subject, form: { draft, change, faultOf } }: FieldsProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  return (
    <Field {...faultOf("baseUrl")} label={t("dialog.baseUrl")}>
      {control => (
        <Input
          {...control}
          value={draft.baseUrl}
          placeholder={subject.vendor.providerConfig?.baseUrl}
          onChange={event => change({ baseUrl: event.target.value })}
        />
      )}
    </Field>
  )
}
