import { useId } from "react"
import { useTranslation } from "react-i18next"
import { ChoiceCards } from "../../../ui/choice-cards.tsx"
import type { DeliveryChoice } from "./delivery-choice.ts"
import { DeliveryFields } from "./delivery-fields.tsx"
import type { TaskForm } from "./task-form.ts"
import type { FaultOf } from "./use-task-form.ts"

interface DeliverySectionProps {
  delivery: TaskForm["delivery"]
  choice: DeliveryChoice
  faultOf: FaultOf
  onChange: (fields: Partial<TaskForm["delivery"]>) => void
}

export function DeliverySection({ delivery, onChange, ...rest }: DeliverySectionProps) {
  const { t } = useTranslation("cron", { keyPrefix: "dialog" })
  const labelId = useId()
  return (
    <section aria-labelledby={labelId} className="col-span-2 border-t border-line pt-4">
      <h3 id={labelId} className="text-[13px] font-medium">
        {t("deliveryTitle")}
      </h3>
      <p className="mt-0.5 text-[13px] text-muted">{t("deliveryDescription")}</p>
      <ChoiceCards
        aria-labelledby={labelId}
        className="mt-[10px] grid-cols-2 gap-x-4!"
        value={delivery.mode}
        onChange={mode => onChange({ mode })}
        options={[
          { value: "none", label: t("deliveryModeNone"), description: t("deliveryModeNoneDesc") },
          { value: "announce", label: t("deliveryModeAnnounce"), description: t("deliveryModeAnnounceDesc") },
        ]}
      />
      {delivery.mode === "announce" && <DeliveryFields {...rest} delivery={delivery} onChange={onChange} />}
    </section>
  )
}
