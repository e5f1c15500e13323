import { type FocusEvent, type KeyboardEvent, useEffect, useRef } from "react"

const entry = "[data-entry]"
const steps: Record<string, (entries: TreeWalker) => Node | null> = {
  ArrowDown: entries => entries.nextNode(),
  ArrowUp: entries => entries.previousNode(),
  Home: entries => {
    entries.currentNode = entries.root
    return entries.firstChild()
  },
  End: entries => {
    entries.currentNode = entries.root
    return entries.lastChild()
  },
}

/**
 * Makes a long list a single tab stop (a roving tabindex): the arrow keys move between its entries, Tab from an entry's
 * first button to its others. The buttons are rendered with a `tabIndex` of -1. Which entry is the tab stop is set only
 * in the DOM, or each key press would render the list again.
 */
export function useArrowKeys<T extends HTMLElement>() {
  const list = useRef<T>(null)
  const stop = useRef<Element>(null)

  const moveStop = (target: Element | null | undefined) => {
    const next = target?.closest(entry)
    if (!next) return
    for (const button of stop.current?.querySelectorAll("button") ?? []) button.tabIndex = -1
    for (const button of next.querySelectorAll("button")) button.tabIndex = 0
    stop.current = next
  }

  const hadFocus = stop.current?.contains(document.activeElement)
  // Runs after each render: the entry that was the tab stop may be gone, or have a new element under another heading.
  useEffect(() => {
    if (!list.current || stop.current?.isConnected) return
    const id = stop.current?.querySelector("button")?.dataset.testid
    const places = [`[data-testid="${CSS.escape(id ?? "")}"]`, "[aria-current]", entry]
    moveStop(places.map(place => list.current!.querySelector(place)).find(Boolean))
    if (hadFocus && document.activeElement === document.body) {
      stop.current?.querySelector("button")?.focus({ preventScroll: true })
    }
  })

  return {
    ref: list,
    onFocus: (event: FocusEvent) => moveStop(event.target),
    onKeyDown: (event: KeyboardEvent) => {
      const step = steps[event.key]
      const from = (event.target as Element).closest(entry)
      if (!step || !from) return
      event.preventDefault()
      const entries = document.createTreeWalker(list.current!, NodeFilter.SHOW_ELEMENT, node =>
        (node as Element).matches(entry) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
      )
      entries.currentNode = from
      const next = step(entries) as Element | null
      next?.querySelector("button")?.focus()
    },
  }
}
