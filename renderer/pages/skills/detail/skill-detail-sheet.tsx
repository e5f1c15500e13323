import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { translateSkillDescription } from "../../../core/skill-description.ts"
import { SideSheet } from "../../../ui/side-sheet.tsx"
import { SkillAction } from "./skill-action.tsx"
import { SkillContents } from "./skill-contents.tsx"
import { SkillHeading } from "./skill-heading.tsx"
import { SkillLocation } from "./skill-location.tsx"

interface SkillDetailSheetProps {
  /** Null while the sheet is closed. */
  skill: SkillRecord | null
  onClose: () => void
  onUninstall: (skill: SkillRecord) => void
}

/** Shows a skill's description, its source and its files. */
export function SkillDetailSheet({ skill, onClose, onUninstall }: SkillDetailSheetProps) {
  const { t } = useTranslation("skills")
  return (
    <SideSheet
      open={skill !== null}
      onClose={onClose}
      data-testid="skill-detail-sheet"
      initialFocus={panel => panel.focus()}
      title={skill && <SkillHeading skill={skill} />}
      footer={skill && !skill.isCore && <SkillAction skill={skill} onUninstall={onUninstall} />}
    >
      {skill && (
        <>
          {skill.description && (
            <p className="wrap-anywhere">{translateSkillDescription(skill.description)}</p>
          )}
          <SkillLocation skill={skill} />
          {skill.baseDir && (
            <section>
              <h3 className="mt-6 mb-2 font-medium text-[13px] text-muted">{t("detail.sections.title")}</h3>
              <SkillContents key={skill.baseDir} folder={skill.baseDir} />
            </section>
          )}
        </>
      )}
    </SideSheet>
  )
}
