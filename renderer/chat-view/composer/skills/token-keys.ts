import type { KeyboardEvent } from "react"
import { replaceText } from "../write-text.ts"
import { findTokens } from "./tokens.ts"

/** Makes Backspace and the arrow keys treat a token as a single letter. Returns whether the key has been handled. */
export function handleTokenKey({
  key,
  ctrlKey,
  metaKey,
  altKey,
  shiftKey,
  currentTarget,
}: KeyboardEvent<HTMLTextAreaElement>): boolean {
  const { selectionStart: caret, selectionEnd, value } = currentTarget
  if (caret !== selectionEnd) return false
  const moveTo = (position: number) => currentTarget.setSelectionRange(position, position)
  for (const { start, end } of findTokens(value)) {
    if (key === "Backspace" && start < caret && caret <= end) {
      replaceText(currentTarget, "", start, end)
      return true
    }
    if (ctrlKey || metaKey || altKey || shiftKey) continue
    if (key === "ArrowLeft" && caret === end) {
      moveTo(start)
      return true
    }
    if (key === "ArrowRight" && caret === start) {
      moveTo(end)
      return true
    }
  }
  return false
}

/**
 * Moves the cursor out of a token, in which nothing can be written. To be called after a click or a key that moves the
 * cursor.
 */
export function leaveToken(input: HTMLTextAreaElement): void {
  const { selectionStart: caret, selectionEnd, value } = input
  const token = findTokens(value).find(({ start, end }) => start < caret && caret < end)
  if (token && caret === selectionEnd) input.setSelectionRange(token.end, token.end)
}
