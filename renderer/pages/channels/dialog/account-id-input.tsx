import { useTranslation } from "react-i18next"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import type { AccountIdField } from "./use-account-id.ts"

export function AccountIdInput({ field }: { field: AccountIdField }) {
  const { t } = useTranslation("channels", { keyPrefix: "account" })
  if (!field.isEditable) return null
  return (
    <Field {...field.fault} label={t("customIdLabel")} help={t("customIdHint")}>
      {control => (
        <Input
          {...control}
          autoComplete="off"
          spellCheck={false}
          placeholder={t("customIdPlaceholder")}
          value={field.typed}
          onChange={event => field.change(event.target.value)}
        />
      )}
    </Field>
  )
}
