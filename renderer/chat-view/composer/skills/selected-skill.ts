import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { useChatStore } from "../../../chat-state/store.ts"
import { getDraft, setDraft, useDraft } from "../draft.ts"
import { forgetSkills } from "./skill-list.ts"
import { findTokens, hasName, tokenText } from "./tokens.ts"

/** What was taken from the menu. Its token in the draft keeps it: a draft that was restored has only that. */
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
  forgetSkills()
  // The other agent may not have it.
  if (selected) setDraft({ text: getDraft().text.replace(tokenText(selected.name), "") })
  selected = null
})
