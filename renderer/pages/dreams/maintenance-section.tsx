import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { Section } from "../../ui/section.tsx"
import type { RiskyAction } from "./confirm-maintenance.tsx"
import { useDreamsStore } from "./dreams-store.ts"

const riskyActions = [
  ["dedupe", "dreams-action-dedupe"],
  ["repair", "dreams-action-repair"],
  ["resetGrounded", "dreams-action-reset-grounded"],
  ["resetDiary", "dreams-action-reset-diary"],
] as const

interface MaintenanceSectionProps {
  isUsable: boolean
  /** Asks for a confirmation before the action. */
  onAsk: (action: RiskyAction) => void
}

export function MaintenanceSection({ isUsable, onAsk }: MaintenanceSectionProps) {
  const { t } = useTranslation("dreams", { keyPrefix: "actions" })
  const { work, maintain } = useDreamsStore()
  const isBackfilling = work === "backfill"
  return (
    <Section title={t("title")}>
      <div className="flex flex-wrap gap-2 p-3.5">
        <Button
          variant="outline"
          size="sm"
          className="flex-[1_0_40%]"
          data-testid="dreams-action-backfill"
          busy={isBackfilling}
          disabled={!isUsable || (work !== null && !isBackfilling)}
          onClick={() => maintain("backfill")}
        >
          {t("backfill")}
        </Button>
        {riskyActions.map(([action, testId]) => (
          <Button
            key={action}
            variant="outline"
            size="sm"
            className={action === "resetDiary" ? "basis-full text-danger!" : "flex-[1_0_40%]"}
            data-testid={testId}
            disabled={!isUsable || work !== null}
            onClick={() => onAsk(action)}
          >
            {t(action)}
          </Button>
        ))}
      </div>
    </Section>
  )
}
