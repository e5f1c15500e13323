import { Check, PartyPopper } from "lucide-react"
import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { isGatewayReady } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { defaultSetupSkills, type SetupSkill } from "./setup-skills.ts"
import { StepIntro } from "./step-intro.tsx"

export function CompleteStep({ installedSkills }: { installedSkills: readonly SetupSkill[] }) {
  const { t } = useTranslation("setup")
  const names = defaultSetupSkills
    .filter(skill => installedSkills.includes(skill))
    .map(skill => t(`defaultSkills.${skill}.name`))
  return (
    <>
      <StepIntro icon={PartyPopper} title={t("complete.title")} text={t("complete.subtitle")} />
      <SummaryRow label={t("complete.components")}>
        <span className="text-ok">
          {names.join(", ") || `${installedSkills.length} ${t("installing.status.installed")}`}
        </span>
      </SummaryRow>
      <SummaryRow label={t("complete.gateway")}>
        <GatewayState />
      </SummaryRow>
      <p className="flex flex-1 items-center px-[14px] py-[7px] text-[13px] text-muted">
        {t("complete.footer")}
      </p>
    </>
  )
}

const SummaryRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex min-h-[48px] flex-1 items-center justify-between gap-4 px-[14px] py-[7px]">
    <span className="font-medium">{label}</span>
    <span className="text-right text-[13px] leading-[21px]">{children}</span>
  </div>
)

function GatewayState() {
  const { t } = useTranslation("setup")
  const status = useGatewayStore(gateway => gateway.status)
  if (isGatewayReady(status))
    return (
      <span className="text-ok">
        <Check size={15} aria-hidden className="mr-1.5 inline align-[-3px]" />
        {t("complete.running")}
      </span>
    )
  if (status.state === "running") return <span className="text-danger">starting</span>
  return <span className="text-warn">{status.state}</span>
}
