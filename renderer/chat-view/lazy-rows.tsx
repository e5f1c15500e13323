import { type ReactNode, useRef } from "react"
import { useInView } from "../ui/use-in-view.ts"

interface RowsNearViewProps<Item> {
  items: readonly Item[]
  /** In pixels, without the line between two. */
  rowHeight: number
  /** Stands for a row that isn't drawn yet: it can be copied, too. */
  nameOf: (item: Item) => string
  children: (item: Item) => ReactNode
  "data-testid"?: string
}

/** There can be hundreds: they are drawn in groups, each once it comes near the view. */
const rowsPerGroup = 8

/** Rows of equal height in one box. Many scroll in it: the reply that they belong to stands above. */
export function LazyRows<Item>({ items, rowHeight, nameOf, children, ...rest }: RowsNearViewProps<Item>) {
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
          nameOf={nameOf}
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
  nameOf,
  isFirst,
  children,
}: Omit<RowsNearViewProps<Item>, "data-testid"> & { isFirst: boolean }) {
  const group = useRef<HTMLDivElement>(null)
  const wasSeen = useInView(group, isFirst)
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
          {items.map(nameOf).join("\n")}
        </pre>
      )}
    </div>
  )
}
