import { type RefObject, useEffect, useEffectEvent, useState } from "react"
import { flushSync } from "react-dom"
import { copySelection } from "../copy-selection.ts"
import { rowKeyOf } from "./row-key.ts"

/** Keys of rows. Empty where the selection extends beyond the list. */
interface CopiedRows {
  first: string
  last: string
}

/**
 * Returns the rows that are being copied, for as long as that takes, so that the list renders all of them. Otherwise,
 * the rows out of view would be missing from the copy, and nobody would notice. Calls `onCopyFromStart` after a copy
 * whose selection begins before the first row: rows that aren't loaded yet are missing from it.
 */
export function useCopiedRows(
  list: RefObject<HTMLElement | null>,
  onCopyFromStart?: () => void,
): CopiedRows | undefined {
  const [copied, setCopied] = useState<CopiedRows>()

  const onCopy = useEffectEvent((event: ClipboardEvent) => {
    const selection = getSelection()
    const { current } = list
    if (!current || !selection || selection.isCollapsed) return
    const range = selection.getRangeAt(0)
    const keyOf = (node: Node) => (current.contains(node) ? rowKeyOf(node) : "")
    const [first, last] = [keyOf(range.startContainer), keyOf(range.endContainer)]
    const isWithinRow = first !== "" && first === last
    if (isWithinRow || !range.intersectsNode(current)) return
    flushSync(() => setCopied({ first, last }))
    // New rows are invisible until they are measured, and invisible text isn't copied.
    const rows = [...current.querySelectorAll<HTMLElement>("[data-row]")]
    for (const { style } of rows) style.visibility = "visible"
    copySelection(event)
    for (const { style } of rows) style.visibility = ""
    flushSync(() => setCopied(undefined))
    if (!first) onCopyFromStart?.()
  })

  useEffect(() => {
    const copy = (event: ClipboardEvent) => onCopy(event)
    document.addEventListener("copy", copy)
    return () => document.removeEventListener("copy", copy)
  }, [])

  return copied
}
