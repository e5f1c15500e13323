import type { Root } from "mdast"

const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Lets each paragraph, list and table begin at the side at which its language does. */
export const remarkDirection = () => (tree: Root, file: { toString(): string }) => {
  if (!rightToLeft.test(String(file))) return
  for (const node of tree.children) {
    if (node.type !== "code" && node.type !== "math")
      node.data = { ...node.data, hProperties: { dir: "auto" } }
  }
}
