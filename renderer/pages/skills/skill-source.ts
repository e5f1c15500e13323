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

/** The type lists only sources on disk. The gateway reports others as well, and none for some skills. */
const sourceOf = ({ source }: Pick<SkillRecord, "source">): string => source?.trim().toLowerCase() ?? ""

/** Returns the translated name of a skill's source. */
export function skillSourceLabel(skill: SkillRecord, t: TFunction<"skills">): string {
  const source = sourceOf(skill)
  if (!source) return t(skill.isBundled ? "source.badge.bundled" : "source.badge.unknown")
  return source in badges ? t(`source.badge.${badges[source as keyof typeof badges]}`) : source
}

export const canUninstall = (skill: SkillRecord) => sourceOf(skill) === "brantlix-managed"

/**
 * By source. Each finds "/home/ada" in a path such as "/home/ada/.brantlix/skills/notes": skills from these sources are
 * always in the user's home.
 */
const homeFolders: Record<string, RegExp> = {
  "brantlix-managed": /^.*?(?=[\\/]\.brantlix[\\/])/,
  "agents-skills-personal": /^.*?(?=[\\/]\.agents[\\/])/,
}

/** Returns a skill's folder, with "~" for the user's home. */
export function shownFolder(skill: SkillRecord): string {
  const home = homeFolders[sourceOf(skill)]
  return home ? skill.baseDir.replace(home, "~") : skill.baseDir
}
