import type { TFunction } from "i18next"
import type { SkillRecord } from "../../../common/skill-record.ts"

const badges = {
  "brantlix-bundled": "bundled",
  "brantlix-managed": "managed",
  "brantlix-workspace": "workspace",
  "brantlix-extra": "extra",
  "brantlix-plugin": "plugin",
  "agents-skills-personal": "agentsPersonal",
  "agents-skills-project": "agentsProject",
} as const

/** The gateway names further sources than those on the disk, and none at all for some skills. */
const sourceOf = ({ source }: Pick<SkillRecord, "source">): string => source?.trim().toLowerCase() ?? ""

/** Names the place that a skill comes from. */
export function skillSourceLabel(skill: SkillRecord, t: TFunction<"skills">): string {
  const source = sourceOf(skill)
  if (!source) return t(skill.isBundled ? "source.badge.bundled" : "source.badge.unknown")
  return source in badges ? t(`source.badge.${badges[source as keyof typeof badges]}`) : source
}

export const canUninstall = (skill: SkillRecord) => sourceOf(skill) === "brantlix-managed"

/** Skills of these places always lie in the user's home. */
const homeFolders: Record<string, RegExp> = {
  "brantlix-managed": /^.*?(?=[\\/]\.brantlix[\\/])/,
  "agents-skills-personal": /^.*?(?=[\\/]\.agents[\\/])/,
}

/** A skill's folder, as short as it can be told. */
export function shownFolder(skill: SkillRecord): string {
  const home = homeFolders[sourceOf(skill)]
  return home ? skill.baseDir.replace(home, "~") : skill.baseDir
}
