import { type FocusEvent, useLayoutEffect, useRef } from "react"

const focusable = "button:enabled"

/** A row that goes while it has the focus, switched off or uninstalled, leaves it to the one that takes its place. */
export function useRowFocus(rows: readonly unknown[]) {
  const list = useRef<HTMLUListElement>(null)
  const place = useRef<{ row: number; isSwitch: boolean } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then can a row have gone.
  useLayoutEffect(() => {
    if (!place.current || !list.current || document.activeElement !== document.body) return
    const { row, isSwitch } = place.current
    const next = list.current.children[Math.min(row, list.current.children.length - 1)]
    const targets = [...(next?.querySelectorAll<HTMLElement>(focusable) ?? [])]
    targets.at(isSwitch ? -1 : 0)?.focus()
  }, [rows])
  return {
    ref: list,
    onFocus({ target, currentTarget }: FocusEvent) {
      const row = [...currentTarget.children].findIndex(child => child.contains(target))
      place.current = { row, isSwitch: target.role === "switch" }
    },
    // Not called for what React itself removes.
    onBlur() {
      place.current = null
    },
  }
}
