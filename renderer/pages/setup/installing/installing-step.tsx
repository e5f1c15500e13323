import { Settings } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Button } from "../../../ui/button.tsx"
import { defaultSetupSkills, type SetupSkill, shippedSkills } from "../setup-skills.ts"
import { StepIntro } from "../step-intro.tsx"
import { InstallationError } from "./installation-error.tsx"
import { ProgressBar } from "./progress-bar.tsx"
import { SetupSkillRow } from "./setup-skill-row.tsx"
import { useInstallation } from "./use-installation.ts"

interface InstallingStepProps {
  onInstalled: (skills: readonly SetupSkill[]) => void
  onNext: () => void
}

/** If the user skips the step, the installation continues in the background. */
export function InstallingStep({ onInstalled, onNext }: InstallingStepProps) {
  const { t } = useTranslation("setup")
  const installation = useInstallation({
    onInstalled: () => onInstalled(defaultSetupSkills),
    onFailed: () => onInstalled(shippedSkills),
    onDone: onNext,
  })
  const hasFailed = installation.status === "failed"
  const statusOf = (skill: SetupSkill) =>
    hasFailed && shippedSkills.includes(skill) ? "completed" : installation.status
  return (
    <>
      <div>
        <StepIntro icon={Settings} title={t("installing.title")} text={t("installing.subtitle")} />
        <ProgressBar
          label={t("installing.progress")}
          percent={installation.status === "completed" ? 100 : 10}
        />
      </div>
      {/* The height is fixed, so the message of a failure takes its space from the list. */}
      <div className="flex h-[240px] flex-col divide-y divide-line">
        <ul className="min-h-0 flex-1 divide-y divide-line overflow-y-auto">
          {defaultSetupSkills.map(skill => (
            <SetupSkillRow key={skill} skill={skill} status={statusOf(skill)} />
          ))}
        </ul>
        {hasFailed && <InstallationError error={installation.error} />}
      </div>
      <div className="flex items-center justify-between gap-4 py-[9px] pr-[14px] pl-[66px]">
        <span className="text-[13px] text-muted">{!hasFailed && t("installing.wait")}</span>
        <Button variant="outline" size="sm" onClick={onNext}>
          {t("installing.skip")}
        </Button>
      </div>
    </>
  )
}
