import { type KeyboardEvent, useMemo, useState } from "react"
import { flushSync } from "react-dom"
import { useKeptRows } from "../../../../chat-view/transcript/use-kept-rows.ts"

/** Marks a row of the text for `useSelectedPassages`. */
export const passageKey = (row: number): string => `passage-${row}`

const none: ReadonlySet<string> = new Set()

/**
 * What is selected stays in the page, and Ctrl+A selects the whole text: of the passages out of view a copy would else
 * hold nothing, and nobody would see it. Answers which rows to keep.
 */
export function useSelectedPassages(count: number) {
  const rows = useMemo(
    () => Array.from({ length: count }, (_, index) => ({ key: passageKey(index) })),
    [count],
  )
  const [wanted, setWanted] = useState(none)
  const keepMounted = useKeptRows(rows, "", wanted)

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // By its code the key is known in Russian, too.
    if (!(event.ctrlKey || event.metaKey) || event.altKey || event.keyCode !== 65 || !count) return
    event.preventDefault()
    flushSync(() => setWanted(new Set(rows.map(({ key }) => key))))
    const passages = event.currentTarget.querySelectorAll("[data-row]")
    const last = passages[passages.length - 1]!
    getSelection()?.setBaseAndExtent(passages[0]!, 0, last, last.childNodes.length)
    // From now on the selection itself keeps them.
    document.addEventListener("selectionchange", () => setWanted(none), { once: true })
  }

  return { keepMounted, onKeyDown }
}
