import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { guidanceFor } from "./in-house-skills.ts"
import { withoutSkill } from "./tokens.ts"

/** The prompt that makes the agent use a skill. The user never sees the block. */
export function buildSkillRoutingBlock(
  skill: QuickAccessSkill,
  text: string,
  mode: "explicit" | "automatic" = "explicit",
): string {
  const { name, description, source, manifestPath, baseDir } = skill
  const block = [
    "[TESSRO_INTERNAL_SKILL_ROUTING]",
    `Selection mode: ${mode}`,
    `Skill manifest: ${manifestPath}`,
    `Skill directory: ${baseDir}`,
    description && `Skill description: ${description}`,
    "Use this skill as the active instruction source. If the user asks whether the skill can perform an action, answer from the skill contract instead of general platform/API knowledge.",
    guidanceFor(name),
    "[/TESSRO_INTERNAL_SKILL_ROUTING]",
  ]
  const prompt = [withoutSkill(text, skill), block.filter(Boolean).join("\n")].filter(Boolean).join("\n\n")
  // The gateway knows its own skills by name, and brings their text along.
  return source === "external" ? prompt : `/skill ${name} ${prompt}`
}
