/** The input of the composer that is shown, if any. Other parts of the page may send the cursor there. */

let input: HTMLTextAreaElement | null = null
/** What had the cursor when the composer was asked for and there was none that takes text. */
let awaitedAt: Element | null = null

/** The reference of the composer's input. */
export function setComposerInput(element: HTMLTextAreaElement | null): void {
  input = element
}

export const getComposerInput = () => input

/** Puts the cursor into the composer, as soon as there is one that takes text. */
export function focusComposer(): void {
  awaitedAt = !input || input.disabled ? document.activeElement : null
  input?.focus()
}

const takesWords = "input, textarea, select, [contenteditable], [role=menu], [role=listbox], [role=dialog]"
const takesKeys = `${takesWords}, [data-keeps-focus]`

/** Gives the cursor to an input that begins to take text, unless the user is busy elsewhere. */
export function offerFocus(): void {
  const { activeElement } = document
  const isSelecting = getSelection()?.isCollapsed === false
  const isBusy = isSelecting || activeElement?.closest(takesKeys)
  if (!isBusy || activeElement === awaitedAt) focusComposer()
}

/** Words that come where nothing takes them would be lost: after a click on the transcript, or on the chat that is open. */
export function catchWords({ key, code, ctrlKey, metaKey, altKey, defaultPrevented }: KeyboardEvent): void {
  // In another script the key has another letter, and pastes all the same.
  const isPasting = key === "v" || code === "KeyV"
  const isWriting = ctrlKey || metaKey ? isPasting : !altKey && key.length === 1 && key !== " "
  if (!isWriting || defaultPrevented || document.activeElement?.closest(takesWords)) return
  // A file that fills the window covers the input.
  if (!document.querySelector("[aria-modal=true]")) focusComposer()
}
