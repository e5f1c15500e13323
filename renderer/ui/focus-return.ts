import { useRef } from "react"

/** Returns the element that remains when a dialog closes: for an item of a menu, the button that opened the menu. */
function remainingElement(element: Element | null): HTMLElement | null {
  const menu = element?.closest("[role=menu]")
  const opener = menu?.getAttribute("aria-labelledby")
  return opener ? remainingElement(document.getElementById(opener)) : (element as HTMLElement | null)
}

/**
 * Returns the focus to where it was before a dialog opened. Radix does so only for dialogs that have a trigger of their
 * own, and ours are mostly opened by state. If the focus was moved elsewhere in the meantime, it stays there.
 */
export function useFocusReturn() {
  const before = useRef<HTMLElement | null>(null)
  return {
    remember: () => {
      // Nothing has the focus while an earlier dialog fades out. The element that opened that one is still right.
      if (document.activeElement !== document.body) before.current = remainingElement(document.activeElement)
    },
    giveBack: (event: Event) => {
      event.preventDefault()
      const dialog = event.target as Element | null
      const now = document.activeElement
      if (!now || now === document.body || dialog?.contains(now)) before.current?.focus()
    },
  }
}
