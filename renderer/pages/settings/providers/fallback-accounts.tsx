import { useId } from "react"
import { useTranslation } from "react-i18next"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { Checkbox } from "../../../ui/checkbox.tsx"
import type { FieldsProps } from "./name-and-url-fields.tsx"

/** Selects the accounts that take over if all models of this one fail. */
export function FallbackAccounts({ subject, form: { draft, change } }: FieldsProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders.dialog" })
  const accounts = useProvidersStore(providers => providers.accounts)
  const labelId = useId()
  const others = accounts.filter(({ id }) => id !== subject.id)
  const tick = (id: string, isTicked: boolean) => {
    const rest = draft.fallbackAccountIds.filter(other => other !== id)
    change({ fallbackAccountIds: isTicked ? [...rest, id] : rest })
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a legend can't be laid out like the other fields' names.
    <div role="group" aria-labelledby={labelId}>
      <div id={labelId} className="mb-1 font-medium text-[13px]">
        {t("fallbackProviders")}
      </div>
      {others.length ? (
        <div className="space-y-1">
          {others.map(({ id, label }) => (
            <Checkbox
              key={id}
              checked={draft.fallbackAccountIds.includes(id)}
              onChange={isTicked => tick(id, isTicked)}
            >
              {label}
            </Checkbox>
          ))}
        </div>
      ) : (
        <p className="text-[12px] text-muted leading-[17px]">{t("noFallbackOptions")}</p>
      )}
    </div>
  )
}
