/** The composer's input, if one is shown. Other parts of the page can focus it, too. */

let input: HTMLTextAreaElement | null = null
/** The element that had the focus when `focusComposer` was called and no input could take text. */
let focusedAtRequest: Element | null = null

/** To be called with the composer's input when it appears, and with null when it disappears. */
export function setComposerInput(element: HTMLTextAreaElement | null): void {
  input = element
}

export const getComposerInput = () => input

/** Focuses the composer's input, or waits for the next `offerFocus` if none can take text yet. */
export function focusComposer(): void {
  focusedAtRequest = !input || input.disabled ? document.activeElement : null
  input?.focus()
}

const textFields = "input, textarea, select, [contenteditable], [role=menu], [role=listbox], [role=dialog]"
const busyElements = `${textFields}, [data-keeps-focus]`

/**
 * Focuses an input that has become ready, unless the user is busy elsewhere. If an earlier `focusComposer` found no
 * ready input, the user only counts as busy if the focus has moved since.
 */
export function offerFocus(): void {
  const { activeElement } = document
  const isSelecting = getSelection()?.isCollapsed === false
  const isBusy = isSelecting || activeElement?.closest(busyElements)
  if (!isBusy || activeElement === focusedAtRequest) focusComposer()
}

/**
 * Focuses the composer when the user types or pastes where nothing takes text, such as after a click on the transcript
 * or on the open chat in the list. The text would be lost otherwise.
 */
export function focusOnTyping({
  key,
  code,
  ctrlKey,
  metaKey,
  altKey,
  defaultPrevented,
}: KeyboardEvent): void {
  // With a keyboard layout of another script, `key` is another letter, and Ctrl+V pastes all the same.
  const isPasting = key === "v" || code === "KeyV"
  const isWriting = ctrlKey || metaKey ? isPasting : !altKey && key.length === 1 && key !== " "
  if (!isWriting || defaultPrevented || document.activeElement?.closest(textFields)) return
  // A file that fills the window covers the input.
  if (!document.querySelector("[aria-modal=true]")) focusComposer()
}
