import { type FocusEvent, type KeyboardEvent, useEffect, useRef } from "react"

const entry = "[data-entry]"
const tabStop = `${entry} [tabindex="0"]`
const steps: Record<string, (index: number, count: number) => number> = {
  ArrowDown: index => index + 1,
  ArrowUp: index => index - 1,
  Home: () => 0,
  End: (_, count) => count - 1,
}

/**
 * Makes a long list one stop for the Tab key. Arrow keys go through its entries, Tab from an entry's first button to
 * its others. The buttons are drawn with a `tabIndex` of -1; which of them are the stop is known to the document
 * alone, or each step would draw the list anew.
 */
export function useArrowKeys<T extends HTMLElement>() {
  const list = useRef<T>(null)

  const moveStop = (target: Element | null | undefined) => {
    const next = target?.closest(entry)
    if (!next) return
    for (const button of list.current!.querySelectorAll<HTMLElement>(tabStop)) button.tabIndex = -1
    for (const button of next.querySelectorAll("button")) button.tabIndex = 0
  }

  // After each drawing: the entry that was the stop may be gone.
  useEffect(() => {
    if (list.current?.querySelector(tabStop)) return
    moveStop(list.current?.querySelector("[aria-current]") ?? list.current?.querySelector(entry))
  })

  return {
    ref: list,
    onFocus: (event: FocusEvent) => moveStop(event.target),
    onKeyDown: (event: KeyboardEvent) => {
      const step = steps[event.key]
      const from = (event.target as Element).closest(entry)
      if (!step || !from) return
      event.preventDefault()
      const entries = [...list.current!.querySelectorAll(entry)]
      entries[step(entries.indexOf(from), entries.length)]?.querySelector("button")?.focus()
    },
  }
}
