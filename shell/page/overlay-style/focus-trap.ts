import { isEditingShortcut, isShortcut } from "../keyboard-shortcuts.ts"

/**
 * Disables the browser's own shortcuts, such as for a new tab, which would also work in an overlay. Also disables its
 * context menu, except in text fields.
 */
export function refuseBrowserKeys(document: Document): void {
  document.addEventListener("keydown", event => {
    if (isShortcut(event) && !isEditingShortcut(event)) event.preventDefault()
  })
  document.addEventListener("contextmenu", event => {
    if (!(event.target as Element).matches("input")) event.preventDefault()
  })
}

/** Keeps the focus in the document. Otherwise Tab leads from the last field into the page below. */
export function trapFocus(document: Document): void {
  document.addEventListener("keydown", event => {
    if (event.key !== "Tab" || event.defaultPrevented) return
    const fields = [...document.querySelectorAll<HTMLElement>("button, input, select, [tabindex]")].filter(
      field => field.tabIndex >= 0 && !field.matches(":disabled") && field.checkVisibility(),
    )
    const [from, to] = event.shiftKey ? [fields[0], fields.at(-1)] : [fields.at(-1), fields[0]]
    if (document.activeElement !== from && document.activeElement !== document.body) return
    event.preventDefault()
    to?.focus()
  })
}
