import type { Node, Root, TableCell } from "mdast"
import { directionOf, hasRightToLeft } from "../../../ui/text-direction.ts"

/**
 * Sets the text direction of each block, such as a paragraph or list, and of each cell in a table, by its language.
 * Does nothing in a text without Hebrew, Arabic or another language that is written from right to left.
 */
export const remarkDirection = () => (tree: Root, file: { toString(): string }) => {
  const text = String(file)
  if (!hasRightToLeft(text)) return
  const ownDirection = ({ position }: Node) =>
    directionOf(text.slice(position?.start.offset, position?.end.offset))
  for (const node of tree.children) {
    if (node.type === "table") {
      // With "auto", the browser would ignore the cells, since they have a direction of their own.
      setDirection(node, ownDirection(node))
      for (const cell of node.children.flatMap(row => row.children)) setDirection(cell, ownDirection(cell))
      // Inline code that isn't in a paragraph is a formula.
    } else if (node.type !== "code" && node.type !== "inlineCode") setDirection(node, "auto")
  }
}

function setDirection(node: Root["children"][number] | TableCell, dir?: string): void {
  node.data = { ...node.data, hProperties: { dir } }
}
