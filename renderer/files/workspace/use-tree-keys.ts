import { type KeyboardEvent, type MouseEvent, useId, useRef, useState } from "react"
import type { VirtualizerHandle } from "virtua"
import { treeKeyAction } from "./tree-keys.ts"
import type { TreeRow } from "./visible-rows.ts"

/**
 * Makes a tree usable by keyboard. Only its visible rows are rendered, so a focused row could disappear: the focus
 * stays on the tree itself.
 */
export function useTreeKeys<Row extends TreeRow>(
  rows: Row[],
  onPress: (node: Row["node"]) => void,
  /** The row from which the keyboard moves at first. */
  selected?: string,
) {
  const id = useId()
  const list = useRef<VirtualizerHandle>(null)
  /** The row from which the keyboard moves. */
  const [current, setCurrent] = useState<{ relPath: string; byKey: boolean }>()
  const currentPath = current?.relPath ?? selected
  const rowIndex = rows.findIndex(({ node }) => node.relPath === currentPath)

  const press = (node: Row["node"], byKey = false) => {
    setCurrent({ relPath: node.relPath, byKey })
    onPress(node)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const step = treeKeyAction(rows, rowIndex, event.key)
    if (!step) return
    event.preventDefault()
    if (step.press) press(rows[rowIndex]!.node, true)
    if (step.to === undefined) return
    setCurrent({ relPath: rows[step.to]!.node.relPath, byKey: true })
    list.current?.scrollToIndex(step.to, { align: "nearest" })
  }
  return {
    list,
    treeProps: {
      "aria-activedescendant": rowIndex < 0 ? undefined : `${id}${rowIndex}`,
      tabIndex: 0,
      onKeyDown,
      onMouseDown: (event: MouseEvent<HTMLElement>) => {
        event.preventDefault()
        event.currentTarget.focus({ preventScroll: true })
      },
    },
    rowProps: ({ node }: Row, index: number) => ({
      id: `${id}${index}`,
      isMarked: index === rowIndex && (current?.byKey ?? true),
      onPress: () => press(node),
    }),
  }
}
