import { useState } from "react"
import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { Button } from "../../../ui/button.tsx"
import { toggleSkill } from "../skill-actions.ts"
import { canUninstall } from "../skill-source.ts"

interface SkillActionProps {
  skill: SkillRecord
  onUninstall: (skill: SkillRecord) => void
}

/**
 * A button that uninstalls the skill, or else enables or disables it: Tessro removes only skills from its own folder.
 */
export function SkillAction({ skill, onUninstall }: SkillActionProps) {
  const { t } = useTranslation("skills")
  const [isSwitching, setSwitching] = useState(false)
  const toggle = async () => {
    setSwitching(true)
    await toggleSkill(skill, !skill.enabled)
    setSwitching(false)
  }
  return canUninstall(skill) ? (
    <Button variant="outline" className="flex-1 text-danger!" onClick={() => onUninstall(skill)}>
      {t("detail.uninstall")}
    </Button>
  ) : (
    <Button variant="outline" className="flex-1" busy={isSwitching} onClick={toggle}>
      {t(skill.enabled ? "detail.disable" : "detail.enable")}
    </Button>
  )
}
