import { useTranslation } from "react-i18next"
import { Field } from "../../../ui/field.tsx"
import { Input, Textarea } from "../../../ui/input.tsx"
import { CodePlanSwitch } from "./code-plan-switch.tsx"
import { FallbackAccounts } from "./fallback-accounts.tsx"
import { BaseUrlField, type FieldsProps, NameField } from "./name-and-url-fields.tsx"

export function AdvancedFields({ subject, form }: FieldsProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders.dialog" })
  const { draft, change } = form
  return (
    <div className="flex flex-col gap-3.5">
      {subject.vendor.codePlan && <CodePlanSwitch plan={subject.vendor.codePlan} form={form} />}
      {subject.kind !== "custom" && <NameField subject={subject} form={form} />}
      {subject.kind === "key" && <BaseUrlField subject={subject} form={form} />}
      <Field {...form.faultOf("userAgent")} label={t("userAgent")}>
        {control => (
          <Input
            {...control}
            value={draft.userAgent}
            placeholder={t("userAgentPlaceholder")}
            onChange={event => change({ userAgent: event.target.value })}
          />
        )}
      </Field>
      <Field label={t("fallbackModelIds")} help={t("fallbackModelIdsHelp")}>
        {control => (
          <Textarea
            {...control}
            value={draft.fallbackModels}
            placeholder={t("fallbackModelIdsPlaceholder")}
            onChange={event => change({ fallbackModels: event.target.value })}
          />
        )}
      </Field>
      <FallbackAccounts subject={subject} form={form} />
    </div>
  )
}
