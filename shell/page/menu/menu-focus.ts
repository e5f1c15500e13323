/** Moves the focus in an open menu. The focused entry is the highlighted one. */

const listOf = (button: Element) => button.closest<HTMLElement>("[role=menu], [role=menubar]")!

/**
 * Takes this level only: the child selectors leave out submenu buttons, and separators and
 * disabled entries are skipped.
 */
const buttonsOf = (list: Element) => [
  ...list.querySelectorAll<HTMLButtonElement>(":scope > .entry > button:enabled"),
]

export const isInBar = (button: Element) => listOf(button).role === "menubar"

export const submenuOf = (button: Element) =>
  button.ariaExpanded === null ? undefined : (button.nextElementSibling as HTMLElement)

/** Returns the button whose submenu contains this one. */
export const parentOf = (button: Element) =>
  isInBar(button) ? undefined : (listOf(button).previousElementSibling as HTMLButtonElement)

export function move(button: Element, step: 1 | -1): void {
  const buttons = buttonsOf(listOf(button))
  // Wraps at both ends. With three buttons, a step on from index 2 gives 3 % 3 = 0, and a step
  // back from 0 gives -1, which `at` reads as the last.
  buttons.at((buttons.indexOf(button as HTMLButtonElement) + step) % buttons.length)?.focus()
}

export function moveToEnd(button: Element, end: 0 | -1): void {
  buttonsOf(listOf(button)).at(end)?.focus()
}

export function moveToLetter(button: Element, letter: string): void {
  const buttons = buttonsOf(listOf(button))
  const next = buttons.indexOf(button as HTMLButtonElement) + 1
  const startsWithLetter = (other: Element) =>
    other.textContent!.toLowerCase().startsWith(letter.toLowerCase())
  // Starts after the focused entry and ends with it, so repeating a letter cycles through the
  // matches. From index 1 of 4, the order is 2, 3, 0, 1.
  const target = [...buttons.slice(next), ...buttons.slice(0, next)].find(startsWithLetter)
  target?.focus()
}

export function enterSubmenu(button: Element): void {
  const submenu = submenuOf(button)
  if (!submenu) return
  // Must come before the focus call, since a button in a hidden submenu can't take the focus.
  button.ariaExpanded = "true"
  buttonsOf(submenu)[0]?.focus()
}
