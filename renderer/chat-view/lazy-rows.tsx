import { type ReactNode, useRef } from "react"
import { useHasBeenInView } from "../ui/use-has-been-in-view.ts"

interface LazyRowsProps<Item> {
  items: readonly Item[]
  /** Pixels, without the line between two rows. */
  rowHeight: number
  /** Returns the text that stands for a row until it is drawn, so that the row can be copied, too. */
  placeholderOf: (item: Item) => string
  children: (item: Item) => ReactNode
  "data-testid"?: string
}

/** There can be hundreds of rows: they are drawn in groups, each when it first comes near the view. */
const rowsPerGroup = 8

/**
 * Rows of equal height in one box, which scrolls if there are many: the reply to which they belong stands above, and
 * stays in view.
 */
export function LazyRows<Item>({ items, rowHeight, placeholderOf, children, ...rest }: LazyRowsProps<Item>) {
  const starts = items.flatMap((_, index) => (index % rowsPerGroup === 0 ? [index] : []))
  return (
    <div
      {...rest}
      className="max-h-[30vh] divide-y divide-line overflow-y-auto rounded-[10px] border border-line bg-surface"
    >
      {starts.map(start => (
        <Group
          key={start}
          items={items.slice(start, start + rowsPerGroup)}
          rowHeight={rowHeight}
          placeholderOf={placeholderOf}
          isFirst={!start}
        >
          {children}
        </Group>
      ))}
    </div>
  )
}

function Group<Item>({
  items,
  rowHeight,
  placeholderOf,
  isFirst,
  children,
}: Omit<LazyRowsProps<Item>, "data-testid"> & { isFirst: boolean }) {
  const group = useRef<HTMLDivElement>(null)
  const wasSeen = useHasBeenInView(group, isFirst)
  return (
    <div
      ref={group}
      style={{ minHeight: items.length * rowHeight + items.length - 1 }}
      className="divide-y divide-line"
    >
      {wasSeen ? (
        items.map(children)
      ) : (
        <pre style={{ lineHeight: `${rowHeight + 1}px` }} className="-mb-px overflow-hidden px-3 text-[12px]">
          {items.map(placeholderOf).join("\n")}
        </pre>
      )}
    </div>
  )
}
