import type { MarketplaceSkill } from "../../../../common/host/skills.ts"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { isNewerVersion } from "./newer-version.ts"

/** The skill that an offer stands for. Another one may bear the same name, so that counts last. */
export const findInstalled = (skills: readonly SkillRecord[], { slug, name }: MarketplaceSkill) =>
  skills.find(skill => skill.id === slug || skill.slug === slug) ?? skills.find(skill => skill.name === name)

export const hasUpdate = ({ marketplace, version }: SkillRecord, offer: MarketplaceSkill) =>
  isNewerVersion(offer.version, marketplace?.installedVersion || version)
