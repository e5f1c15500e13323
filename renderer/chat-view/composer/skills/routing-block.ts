import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { guidanceFor } from "./in-house-skills.ts"
import { withoutSkill } from "./tokens.ts"

/** Returns the prompt that makes the agent use a skill: the text, followed by a block that the user never sees. */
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
  // The gateway knows these skills by name, and adds their text itself.
  return source === "external" ? prompt : `/skill ${name} ${prompt}`
}
