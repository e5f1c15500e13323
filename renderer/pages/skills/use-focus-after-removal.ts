import { type FocusEvent, useLayoutEffect, useRef } from "react"

const focusable = "button:enabled"

/**
 * If the focused row disappears, since its skill was switched off or uninstalled, the row that takes its place gets the
 * focus.
 */
export function useFocusAfterRemoval(rows: readonly unknown[]) {
  const list = useRef<HTMLUListElement>(null)
  const focusedRow = useRef<{ row: number; isSwitch: boolean } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `rows` changes whenever a row disappears.
  useLayoutEffect(() => {
    if (!focusedRow.current || !list.current || document.activeElement !== document.body) return
    const { row, isSwitch } = focusedRow.current
    const next = list.current.children[Math.min(row, list.current.children.length - 1)]
    const targets = [...(next?.querySelectorAll<HTMLElement>(focusable) ?? [])]
    targets.at(isSwitch ? -1 : 0)?.focus()
  }, [rows])
  return {
    ref: list,
    onFocus({ target, currentTarget }: FocusEvent) {
      const row = [...currentTarget.children].findIndex(child => child.contains(target))
      focusedRow.current = { row, isSwitch: target.role === "switch" }
    },
    // React doesn't call this if it removes the focused element itself. A dialog that the row has opened may return the
    // focus only after the row has disappeared.
    onBlur({ relatedTarget }: FocusEvent) {
      if (!relatedTarget?.closest("[role=dialog]")) focusedRow.current = null
    },
  }
}
