import { type RefObject, useLayoutEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import type { VirtualizerHandle } from "virtua"

/** Pixels. Rows up to this distance from the view are in the DOM. */
export const bufferSize = 200

/** How many earlier rows each click on the button adds. */
const rowsPerClick = 10
const none: ReadonlySet<string> = new Set()

/**
 * Gets earlier rows into the DOM for users of a screen reader, who don't scroll. Returns the keys of these rows, and a
 * function that adds more before them.
 */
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
    const keys = rows.slice(Math.max(first - rowsPerClick, 0), end).map(({ key }) => key)
    setWanted(wanted.union(new Set(keys)))
    focusRow(keys[0]!)
  }
  return [wanted, showEarlier]
}

/**
 * A button for screen readers, to which the conversation would otherwise begin with the first row in the DOM. It is
 * sticky, since the view would otherwise scroll to it when it gets the focus.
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

/** Rendered together with the first row, to report whether that row is in the DOM. */
export function RowsStart({ onChange }: { onChange: (isDrawn: boolean) => void }) {
  useLayoutEffect(() => {
    onChange(true)
    return () => onChange(false)
  }, [onChange])
  return null
}
