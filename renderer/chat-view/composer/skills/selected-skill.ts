import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { useChatStore } from "../../../chat-state/use-chat-store.ts"
import { getDraft, setDraft, useDraft } from "../draft.ts"
import { findTokens, hasName, withoutSkill } from "./tokens.ts"

/**
 * The skill that was chosen in the menu, while its token is in the draft. Null for a restored draft, which only has the
 * token.
 */
let selected: QuickAccessSkill | null = null

export const selectedSkill = () => selected

export function selectSkill(skill: QuickAccessSkill): void {
  selected = skill
}

useDraft.subscribe(({ text }) => {
  const isNamed = selected && findTokens(text).some(({ name }) => hasName(selected!, name))
  if (!isNamed) selected = null
})

useChatStore.subscribe(({ currentAgentId }, { currentAgentId: before }) => {
  if (currentAgentId === before) return
  // The other agent may not have this skill.
  if (selected) setDraft({ text: withoutSkill(getDraft().text, selected) })
  selected = null
})
