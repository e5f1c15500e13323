import { Check, X } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Spinner } from "../../../ui/spinner.tsx"
import type { SetupSkill } from "../setup-skills.ts"
import { IconColumn } from "../step-intro.tsx"
import type { Installation } from "./use-installation.ts"

const states = {
  installing: { icon: <Spinner className="text-accent" />, text: "installing.status.installing" },
  completed: { icon: <Check size={15} className="text-ok" />, text: "installing.status.installed" },
  failed: { icon: <X size={15} className="text-danger" />, text: "installing.status.failed" },
} as const

export function SetupSkillRow({ skill, status }: { skill: SetupSkill; status: Installation["status"] }) {
  const { t } = useTranslation("setup")
  const { icon, text } = states[status]
  return (
    <li className="flex h-[48px] items-center gap-[12px] px-[14px] last:h-[47px]">
      <IconColumn>{icon}</IconColumn>
      <div className="min-w-0 flex-1">
        <div className="truncate font-medium">{t(`defaultSkills.${skill}.name`)}</div>
        <div className="truncate text-[13px] text-muted leading-[17px]">
          {t(`defaultSkills.${skill}.description`)}
        </div>
      </div>
      <span className="text-[13px] text-muted">{t(text)}</span>
    </li>
  )
}
