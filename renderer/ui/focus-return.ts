import { useRef } from "react"

/** A menu is gone when the dialog that it opened closes; what stays is the button that opened the menu. */
function lastingElement(element: Element | null): HTMLElement | null {
  const menu = element?.closest("[role=menu]")
  const opener = menu?.getAttribute("aria-labelledby")
  return opener ? lastingElement(document.getElementById(opener)) : (element as HTMLElement | null)
}

/**
 * Gives the focus back to where it was before a dialog opened. The kit does so only for dialogs that have a trigger
 * of their own, and ours are mostly opened by state. Focus that somebody has moved elsewhere meanwhile stays there.
 */
export function useFocusReturn() {
  const before = useRef<HTMLElement | null>(null)
  return {
    remember: () => {
      // Nothing has the focus while an earlier dialog fades out; then that one's opener is still the right place.
      if (document.activeElement !== document.body) before.current = lastingElement(document.activeElement)
    },
    giveBack: (event: Event) => {
      event.preventDefault()
      const dialog = event.target as Element | null
      const now = document.activeElement
      if (!now || now === document.body || dialog?.contains(now)) before.current?.focus()
    },
  }
}
