import { Copy, FolderOpen } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { errorMessage } from "../../../core/errors.ts"
import { copyText } from "../../../ui/copy-text.ts"
import { IconButton } from "../../../ui/icon-button.tsx"
import { Input } from "../../../ui/input.tsx"
import { openSkillFolder } from "../skill-actions.ts"
import { shownFolder, skillSourceLabel } from "../skill-source.ts"

/** Shows a skill's source and its folder. */
export function SkillLocation({ skill }: { skill: SkillRecord }) {
  const { t } = useTranslation("skills")
  const copy = () =>
    copyText(
      skill.baseDir,
      t("toast.copiedPath"),
      error => `${t("toast.failedCopyPath")}: ${errorMessage(error)}`,
    )
  return (
    <section>
      <div className="mt-6 mb-2 flex items-baseline justify-between gap-3">
        <h3 className="font-medium text-[13px] text-muted">{t("detail.source")}</h3>
        <span className="text-[12px] text-faint">{skillSourceLabel(skill, t)}</span>
      </div>
      <div className="flex items-center gap-1">
        <Input
          readOnly
          value={shownFolder(skill) || t("detail.pathUnavailable")}
          title={skill.baseDir}
          aria-label={t("detail.source")}
          className="mr-1"
        />
        <IconButton icon={Copy} label={t("detail.copyPath")} disabled={!skill.baseDir} onClick={copy} />
        <IconButton
          icon={FolderOpen}
          label={t("detail.openActualFolder")}
          disabled={!skill.baseDir}
          onClick={() => openSkillFolder(skill)}
        />
      </div>
    </section>
  )
}
