import { type RefObject, useLayoutEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import type { VirtualizerHandle } from "virtua"

/** Up to so many pixels beyond the view, rows are in the page. */
export const bufferSize = 200

/** So many rows come with each wish. */
const step = 10
const none: ReadonlySet<string> = new Set()

/** The keys of the rows that somebody wants in the page who doesn't scroll, and the way to ask for more before them. */
export function useEarlierRows(
  rows: readonly { key: string }[],
  list: RefObject<VirtualizerHandle | null>,
  focusRow: (key: string) => void,
): [wanted: ReadonlySet<string>, showEarlier: () => void] {
  const [wanted, setWanted] = useState(none)
  const showEarlier = () => {
    const { current: view } = list
    if (!view) return
    let first = view.findItemIndex(view.scrollOffset - bufferSize)
    while (first > 0 && wanted.has(rows[first - 1]!.key)) first--
    const end = view.findItemIndex(view.scrollOffset + view.viewportSize) + 1
    const keys = rows.slice(Math.max(first - step, 0), end).map(({ key }) => key)
    setWanted(wanted.union(new Set(keys)))
    focusRow(keys[0]!)
  }
  return [wanted, showEarlier]
}

/**
 * For a screen reader, to which the conversation would else begin with the first row in the page. It stays in the view:
 * the focus would else scroll there.
 */
export function EarlierRowsButton({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation("chat")
  return (
    <div className="sticky top-0 h-0">
      <button
        type="button"
        tabIndex={-1}
        aria-label={t("spoken.earlierMessages")}
        onClick={onClick}
        className="sr-only"
      />
    </div>
  )
}

/** Goes with the first row, and tells whether it is in the page. */
export function RowsStart({ onChange }: { onChange: (isDrawn: boolean) => void }) {
  useLayoutEffect(() => {
    onChange(true)
    return () => onChange(false)
  }, [onChange])
  return null
}
