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
  /** The skill that the user chose for it. */
  skill?: Pick<QuickAccessSkill, "name" | "source">
}

/** Not to be sent before the user has said so: the request seems to have nothing to do with the skill. */
interface DoubtfulPrompt {
  doubtful: QuickAccessSkill
}

/** What the agent gets of a draft. Only a draft that may need a skill takes a moment. */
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
  /** Without the blanks that end a token: the skills are looked for in `text`. */
  const words = text.trim()
  const selected = selectedSkill()
  const named = await namedSkills(text)
  const chosen = selected ?? named[0]
  // Another skill's name says nothing about what is asked for.
  const request = withoutSkill(text, ...named)
  if (chosen && !isConfirmed && !(await isSuitable(chosen, request))) return { doubtful: chosen }

  const explicit = chosen ?? (await attachedSkill(attachments))
  if (!explicit) {
    const automatic = await automaticSkill(text)
    return { text: automatic ? buildSkillRoutingBlock(automatic, words, "automatic") : words }
  }
  const { name, source } = explicit
  // The gateway takes one skill with a message. Of two the agent reads what the user wrote.
  if (source !== "external" && named.length > 1) return { text: words }
  return { text: buildSkillRoutingBlock(explicit, text), skill: { name, source } }
}

async function isSuitable(skill: QuickAccessSkill, text: string): Promise<boolean> {
  const documents = await skillDocuments(skill)
  return !(documents + skill.description).trim() || skillFitsPrompt(skill, text, documents)
}
