import { type RefObject, useEffect } from "react"

/** Makes Ctrl+A select the whole list that has the focus or the last click, including rows that are rendered later. */
export function useSelectAll(list: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const listeners = new AbortController()
    const { signal } = listeners
    let isClicked = false
    document.addEventListener(
      "pointerdown",
      ({ target }) => {
        isClicked = isAround(list.current, target as Node)
      },
      { capture: true, signal },
    )
    document.addEventListener(
      "keydown",
      event => {
        const { ctrlKey, metaKey, altKey, shiftKey, keyCode, defaultPrevented } = event
        // Unlike `key`, `keyCode` is that of the letter A on a Russian keyboard as well.
        const isMeant = (ctrlKey || metaKey) && !altKey && !shiftKey && keyCode === 65
        if (!isMeant || defaultPrevented || !list.current) return
        const { activeElement: focused, body } = document
        if (focused?.closest("input, textarea, [contenteditable]")) return
        // A click on text gives the focus to the body, unless an element around the text takes it.
        const isUsed = focused === body ? isClicked : isAround(list.current, focused)
        if (!isUsed) return
        event.preventDefault()
        getSelection()?.selectAllChildren(list.current)
      },
      { signal },
    )
    return () => listeners.abort()
  }, [list])
}

/** Whether the node is in the list, or around it. */
const isAround = (list: HTMLElement | null, node: Node | null): boolean =>
  !!list && !!node && (list.contains(node) || node.contains(list))
