import type { MarketplaceSkill } from "../../../../common/host/skills.ts"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { isNewerVersion } from "./newer-version.ts"

/**
 * Returns the installed skill that an offer is about. The name counts only if no id or slug matches, since different
 * skills can have the same name.
 */
export const findInstalled = (skills: readonly SkillRecord[], { slug, name }: MarketplaceSkill) =>
  skills.find(skill => skill.id === slug || skill.slug === slug) ?? skills.find(skill => skill.name === name)

export const hasUpdate = ({ marketplace, version }: SkillRecord, offer: MarketplaceSkill) =>
  isNewerVersion(offer.version, marketplace?.installedVersion || version)
