import { type RefObject, useEffect, useMemo, useState } from "react"
import { deepEqual } from "../../core/deep-equal.ts"
import { rowKeyOf } from "./row-key.ts"
import { useCopiedRows } from "./use-copied-rows.ts"
import { useSelectAll } from "./use-select-all.ts"

/** Keys of rows. Empty if there is none. */
interface HeldRows {
  focus: string
  selectionStart: string
  selectionEnd: string
  isAllSelected: boolean
}

const noHeldRows: HeldRows = { focus: "", selectionStart: "", selectionEnd: "", isAllSelected: false }

function findHeld(list: HTMLElement | null): HeldRows {
  const selection = getSelection()
  const isSelected = selection && !selection.isCollapsed
  return {
    focus: rowKeyOf(document.activeElement),
    // The next click with the Shift key selects from the last click on.
    selectionStart: rowKeyOf(selection?.anchorNode),
    selectionEnd: isSelected ? rowKeyOf(selection.focusNode) : "",
    isAllSelected: !!isSelected && selection.anchorNode === list,
  }
}

interface KeptRowsOptions {
  /** The key of the row that gets the focus next. */
  next?: string
  /** The keys of other rows that have to be rendered. */
  wanted?: ReadonlySet<string>
  /** Called after a copy whose selection begins before the first row. */
  onCopyFromStart?: () => void
}

const none: ReadonlySet<string> = new Set()

/**
 * Returns the indexes of rows that a virtual list has to render even if they are out of view: they have the focus or a
 * part of the selection, or are requested. Also makes it possible to select and copy the whole list. `list` must
 * contain nothing but rows.
 */
export function useKeptRows(
  list: RefObject<HTMLElement | null>,
  rows: readonly { key: string }[],
  { next = "", wanted = none, onCopyFromStart }: KeptRowsOptions = {},
): number[] {
  const [held, setHeld] = useState(noHeldRows)
  const copied = useCopiedRows(list, onCopyFromStart)
  useSelectAll(list)

  useEffect(() => {
    const updateHeldRows = () => {
      const found = findHeld(list.current)
      setHeld(before => (deepEqual(before, found) ? before : found))
    }
    const events = ["selectionchange", "focusin", "focusout"]
    for (const event of events) document.addEventListener(event, updateHeldRows)
    return () => {
      for (const event of events) document.removeEventListener(event, updateHeldRows)
    }
  }, [list])

  return useMemo(() => {
    if (deepEqual(held, noHeldRows) && !next && !wanted.size && !copied) return []
    const indexOf = (key: string) => (key ? rows.findIndex(row => row.key === key) : -1)
    const kept = new Set([indexOf(held.focus), indexOf(next)])
    if (wanted.size > 0) {
      for (const [index, { key }] of rows.entries()) if (wanted.has(key)) kept.add(index)
    }
    // A click with the Shift key extends the selection from the first row.
    if (held.isAllSelected) kept.add(0)
    const keep = (from: number, to: number) => {
      for (let index = from; index <= to; index++) kept.add(index)
    }
    const ends = [indexOf(held.selectionStart), indexOf(held.selectionEnd)].filter(index => index >= 0)
    if (ends.length > 0) keep(Math.min(...ends), Math.max(...ends))
    if (copied) keep(Math.max(0, indexOf(copied.first)), copied.last ? indexOf(copied.last) : rows.length - 1)
    kept.delete(-1)
    return [...kept].sort((one, other) => one - other)
  }, [held, next, wanted, copied, rows])
}
