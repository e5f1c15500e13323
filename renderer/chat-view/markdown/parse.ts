import type { Nodes } from "mdast"
import remarkParse from "remark-parse"
import { unified } from "unified"
import { isNestedWithoutEnd } from "./nested.ts"
import { plugins } from "./plugins.ts"

const parser = unified().use(remarkParse).use(plugins).freeze()

/** The nodes of some kinds, in the order of the text. Nothing is looked for within them. */
export function findNodes<Type extends Nodes["type"]>(
  text: string,
  ...types: Type[]
): Extract<Nodes, { type: Type }>[] {
  const found: Extract<Nodes, { type: Type }>[] = []
  const look = (node: Nodes) => {
    if ((types as string[]).includes(node.type)) found.push(node as Extract<Nodes, { type: Type }>)
    else if ("children" in node) node.children.forEach(look)
  }
  try {
    if (!isNestedWithoutEnd(text)) look(parser.parse(text))
  } catch {
    // Thousands of quotes within each other are shown as they were written.
  }
  return found
}

/** Where a node stands in the text that it was read from. */
export const placeOf = ({ position }: Nodes) => [position!.start.offset!, position!.end.offset!] as const
