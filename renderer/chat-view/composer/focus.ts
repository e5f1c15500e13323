/** The input of the composer that is shown, if any. Other parts of the page may send the cursor there. */

let input: HTMLTextAreaElement | null = null
let isAwaited = false

/** The reference of the composer's input. */
export function setComposerInput(element: HTMLTextAreaElement | null): void {
  input = element
}

/** Puts the cursor into the composer, as soon as there is one that takes text. */
export function focusComposer(): void {
  isAwaited = !input || input.disabled
  input?.focus()
}

const takesKeys =
  "input, textarea, select, [contenteditable], [role=menu], [role=listbox], [role=dialog], [data-keeps-focus]"

/** Gives the cursor to an input that begins to take text, unless the user is busy elsewhere. */
export function offerFocus(): void {
  const isSelecting = getSelection()?.isCollapsed === false
  const isBusy = isSelecting || document.activeElement?.closest(takesKeys)
  if (isAwaited || !isBusy) focusComposer()
}
