import type { SkillRecord } from "../../../common/skill-record.ts"
import { translateSkillDescription } from "../../core/skill-description.ts"
import { compareSkills } from "../../core/stores/merge-gateway-skills.ts"

export type SkillFilter = "all" | "enabled" | "disabled"

/** Returns the skills that match the query and the filter, sorted. */
export function shownSkills(skills: readonly SkillRecord[], query: string, filter: SkillFilter) {
  const wanted = query.trim().toLowerCase()
  return skills
    .filter(
      ({ name, description, id, slug, author, enabled }) =>
        (filter === "all" || enabled === (filter === "enabled")) &&
        [name, translateSkillDescription(description), id, slug, author].some(text =>
          text?.toLowerCase().includes(wanted),
        ),
    )
    .sort(compareSkills)
}
