import type { Node, Root, TableCell } from "mdast"
import { directionOf, hasRightToLeft } from "../../../ui/text-direction.ts"

/** Lets each paragraph, list and table begin at the side at which its language does, and each cell of a table too. */
export const remarkDirection = () => (tree: Root, file: { toString(): string }) => {
  const text = String(file)
  if (!hasRightToLeft(text)) return
  const ownDirection = ({ position }: Node) =>
    directionOf(text.slice(position?.start.offset, position?.end.offset))
  for (const node of tree.children) {
    if (node.type === "table") {
      // The browser would not look into cells that have a direction.
      setDirection(node, ownDirection(node))
      for (const cell of node.children.flatMap(row => row.children)) setDirection(cell, ownDirection(cell))
    } else if (node.type !== "code" && node.type !== "math") setDirection(node, "auto")
  }
}

function setDirection(node: Root["children"][number] | TableCell, dir?: string): void {
  node.data = { ...node.data, hProperties: { dir } }
}
