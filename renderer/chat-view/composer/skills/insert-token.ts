import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { focusComposer, getComposerInput } from "../composer-focus.ts"
import { setDraft } from "../draft.ts"
import { replaceText } from "../write-text.ts"
import { selectSkill } from "./selected-skill.ts"
import { tokenText } from "./tokens.ts"

/** Inserts a skill's token at the cursor. */
export function insertToken(skill: QuickAccessSkill): void {
  const input = getComposerInput()
  if (!input) return
  focusComposer()
  const { selectionStart: start, selectionEnd: end, value } = input
  const isInText = start > 0 && !/\s/.test(value[start - 1]!)
  replaceText(input, (isInText ? " " : "") + tokenText(skill.name), start, end)
  setDraft({ text: input.value })
  selectSkill(skill)
}
