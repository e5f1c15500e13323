import { useEffect, useMemo, useState } from "react"

/** Row keys; empty where there is none. */
interface Held {
  focus: string
  selectionStart: string
  selectionEnd: string
}

const nothing: Held = { focus: "", selectionStart: "", selectionEnd: "" }

function rowKeyOf(node: Node | null | undefined): string {
  const element = node instanceof Element ? node : node?.parentElement
  return element?.closest<HTMLElement>("[data-row]")?.dataset.row ?? ""
}

function findHeld(): Held {
  const selection = getSelection()
  const isSelected = selection && !selection.isCollapsed
  return {
    focus: rowKeyOf(document.activeElement),
    // With the Shift key the next click selects from the last one on.
    selectionStart: rowKeyOf(selection?.anchorNode),
    selectionEnd: isSelected ? rowKeyOf(selection.focusNode) : "",
  }
}

const isSame = (one: Held, other: Held) =>
  one.focus === other.focus &&
  one.selectionStart === other.selectionStart &&
  one.selectionEnd === other.selectionEnd

/**
 * The rows that stay in the page while they are out of view: they hold the focus or a part of the selection, get the
 * focus `next`, or are `wanted`.
 */
export function useKeptRows(
  rows: readonly { key: string }[],
  next: string,
  wanted: ReadonlySet<string>,
): number[] {
  const [held, setHeld] = useState(nothing)

  useEffect(() => {
    const look = () => {
      const found = findHeld()
      setHeld(before => (isSame(before, found) ? before : found))
    }
    const events = ["selectionchange", "focusin", "focusout"]
    for (const event of events) document.addEventListener(event, look)
    return () => {
      for (const event of events) document.removeEventListener(event, look)
    }
  }, [])

  return useMemo(() => {
    if (isSame(held, nothing) && !next && !wanted.size) return []
    const indexOf = (key: string) => (key ? rows.findIndex(row => row.key === key) : -1)
    const kept = new Set([indexOf(held.focus), indexOf(next)])
    if (wanted.size > 0) {
      for (const [index, { key }] of rows.entries()) if (wanted.has(key)) kept.add(index)
    }
    const ends = [indexOf(held.selectionStart), indexOf(held.selectionEnd)].filter(index => index >= 0)
    if (ends.length > 0) {
      for (let index = Math.min(...ends); index <= Math.max(...ends); index++) kept.add(index)
    }
    kept.delete(-1)
    return [...kept].sort((one, other) => one - other)
  }, [held, next, wanted, rows])
}
