import type { QuickAccessSkill } from "../../../common/skill-record.ts"
import type { Draft } from "./draft-types.ts"
import { attachedSkill, automaticSkill, mayNeedSkill, namedSkills } from "./skills/choose-skill.ts"
import { buildSkillRoutingBlock } from "./skills/routing-block.ts"
import { selectedSkill } from "./skills/selected-skill.ts"
import { skillDocuments } from "./skills/skill-documents.ts"
import { skillFitsPrompt } from "./skills/skill-fit.ts"
import { withoutSkill } from "./skills/tokens.ts"

export interface ComposedPrompt {
  text: string
  /** The skill that the user chose for the prompt. */
  skill?: Pick<QuickAccessSkill, "name" | "source">
}

/** A prompt that isn't sent before the user confirms it: its text seems to have nothing to do with the skill. */
interface DoubtfulPrompt {
  doubtful: QuickAccessSkill
}

/** Returns the prompt that the agent gets for a draft. Only a draft that may need a skill takes a moment. */
export function composePrompt(
  draft: Draft,
  isConfirmed: boolean,
): ComposedPrompt | Promise<ComposedPrompt | DoubtfulPrompt> {
  return mayNeedSkill(draft) ? composeWithSkill(draft, isConfirmed) : { text: draft.text.trim() }
}

async function composeWithSkill(
  { text, attachments }: Draft,
  isConfirmed: boolean,
): Promise<ComposedPrompt | DoubtfulPrompt> {
  /** Without the spaces that end a token, so the skills are looked for in `text` instead. */
  const trimmedText = text.trim()
  const selected = selectedSkill()
  const named = await namedSkills(text)
  const chosen = selected ?? named[0]
  // Without the names of skills, which say nothing about what the user asks for.
  const request = withoutSkill(text, ...named)
  if (chosen && !isConfirmed && !(await isSuitable(chosen, request))) return { doubtful: chosen }

  const explicit = chosen ?? (await attachedSkill(attachments))
  if (!explicit) {
    const automatic = await automaticSkill(text)
    return { text: automatic ? buildSkillRoutingBlock(automatic, trimmedText, "automatic") : trimmedText }
  }
  const { name, source } = explicit
  // The gateway accepts one skill with a message. If the user names two, the agent gets the text as written.
  if (source !== "external" && named.length > 1) return { text: trimmedText }
  return { text: buildSkillRoutingBlock(explicit, text), skill: { name, source } }
}

async function isSuitable(skill: QuickAccessSkill, text: string): Promise<boolean> {
  const documents = await skillDocuments(skill)
  return !(documents + skill.description).trim() || skillFitsPrompt(skill, text, documents)
}
