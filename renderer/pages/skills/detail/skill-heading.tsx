import { ShieldCheck } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { rendererExtensions } from "../../../extensions/registry.ts"
import { Badge } from "../../../ui/badge.tsx"
import { SkillIcon } from "../skill-icon.tsx"

export function SkillHeading({ skill }: { skill: SkillRecord }) {
  const { t } = useTranslation("skills")
  const { name, icon, version, isCore, isBundled } = skill
  const origin = isCore ? "coreSystem" : isBundled ? "bundled" : "userInstalled"
  return (
    <span className="flex items-center gap-3">
      <SkillIcon icon={icon} large />
      <span className="min-w-0">
        <span className="flex items-center gap-1 leading-5">
          {name}
          {isCore && <ShieldCheck size={14} aria-hidden className="shrink-0 text-faint" />}
        </span>
        <span
          data-skill-detail-meta-row="1"
          className="mt-0.5 flex items-center gap-2 font-normal text-[12px] text-faint tabular-nums"
        >
          {version && `v${version}`}
          <Badge>{t(`detail.${origin}`)}</Badge>
          {rendererExtensions.getSkillDetailMetaComponents().map((Meta, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the components have no name, and their order stays.
            <Meta key={index} skill={skill} />
          ))}
        </span>
      </span>
    </span>
  )
}
