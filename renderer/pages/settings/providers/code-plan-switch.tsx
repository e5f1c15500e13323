import { useId, useRef } from "react"
import { useTranslation } from "react-i18next"
import type { ProviderVendor } from "../../../../common/provider-account.ts"
import { Switch } from "../../../ui/switch.tsx"
import type { AccountForm } from "./use-account-form.ts"

interface CodePlanSwitchProps {
  plan: NonNullable<ProviderVendor["codePlan"]>
  form: AccountForm
}

/** Switches to the URL and the model of the vendor's coding plan, and back. */
export function CodePlanSwitch({ plan, form: { draft, change } }: CodePlanSwitchProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders.dialog" })
  const labelId = useId()
  const before = useRef({ baseUrl: "", model: "" })
  const isOn = draft.baseUrl.trim() === plan.baseUrl
  const set = (wanted: boolean) => {
    if (!wanted) return change(before.current)
    before.current = { baseUrl: draft.baseUrl, model: draft.model }
    change({ baseUrl: plan.baseUrl, model: plan.modelId })
  }
  return (
    <div className="flex items-start justify-between gap-4">
      <div className="min-w-0">
        <div id={labelId} className="font-medium text-[13px]">
          {t("useCodePlanPreset")}
        </div>
        <p className="mt-0.5 text-pretty text-[12px] text-muted leading-[17px]">{t("codePlanPresetDesc")}</p>
      </div>
      <Switch aria-labelledby={labelId} checked={isOn} onChange={set} />
    </div>
  )
}
