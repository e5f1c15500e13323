import { ShieldCheck } from "lucide-react"
import { memo, useState } from "react"
import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { deepEqual } from "../../core/deep-equal.ts"
import { translateSkillDescription } from "../../core/skill-description.ts"
import { Switch } from "../../ui/switch.tsx"
import { toggleSkill } from "./skill-actions.ts"
import { SkillIcon } from "./skill-icon.tsx"
import { shownFolder, skillSourceLabel } from "./skill-source.ts"

interface SkillRowProps {
  skill: SkillRecord
  onOpen: (skill: SkillRecord) => void
}

/**
 * The button covers the whole row (`after:inset-0`), and version and switch lie above it. Props are compared by value:
 * each response has new objects for all skills, most of them unchanged.
 */
export const SkillRow = memo(SkillRowView, deepEqual)

function SkillRowView({ skill, onOpen }: SkillRowProps) {
  const { t } = useTranslation("skills")
  const [isSwitching, setSwitching] = useState(false)
  const { name, description, icon, version, enabled, isCore, baseDir } = skill
  const toggle = async (enabled: boolean) => {
    setSwitching(true)
    await toggleSkill(skill, enabled)
    setSwitching(false)
  }
  return (
    <li
      data-testid="skill-row"
      className="relative flex h-[62px] items-center gap-3 px-3.5 max-page:h-auto max-page:flex-wrap max-page:py-2 transition-colors [content-visibility:auto] hover:bg-hover"
    >
      <SkillIcon icon={icon} />
      <button
        type="button"
        onClick={() => onOpen(skill)}
        aria-label={name}
        className="min-w-0 flex-1 max-page:min-w-[90px] text-left outline-none after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-accent"
      >
        <span className="flex items-baseline gap-x-2 max-page:flex-wrap">
          <span className="flex max-w-[60%] shrink-0 items-center gap-1 font-medium max-page:max-w-full">
            <span className="truncate">{name}</span>
            {isCore && (
              <ShieldCheck size={13} aria-label={t("detail.coreSystem")} className="shrink-0 text-faint" />
            )}
          </span>
          <span title={baseDir} className="min-w-0 truncate text-[12px] text-faint">
            {skillSourceLabel(skill, t)} · {shownFolder(skill) || t("detail.pathUnavailable")}
          </span>
        </span>
        <span className="mt-0.5 block truncate text-[13px] text-muted">
          {translateSkillDescription(description)}
        </span>
      </button>
      <span className="relative w-[52px] shrink-0 truncate max-page:w-auto text-right text-[12px] text-faint tabular-nums">
        {version && `v${version}`}
      </span>
      <span className="relative flex">
        <Switch aria-label={name} checked={enabled} disabled={isCore} busy={isSwitching} onChange={toggle} />
      </span>
    </li>
  )
}
