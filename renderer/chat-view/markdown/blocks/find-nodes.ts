import type { Nodes } from "mdast"
import remarkParse from "remark-parse"
import { unified } from "unified"
import { cacheByText } from "../cache-by-text.ts"
import { rules } from "../rules/index.ts"
import { isNestedTooDeeply } from "./deep-nesting.ts"

const parser = unified().use(remarkParse).use(rules).freeze()

export type Found<Type extends Nodes["type"]> = Extract<Nodes, { type: Type }> & { source: string }

/**
 * Returns a function that finds the nodes of these types in a text, in their order. It doesn't search within the nodes
 * it finds.
 */
export function createNodeFinder<Type extends Nodes["type"]>(...types: Type[]) {
  return cacheByText(500, text => {
    const found: Found<Type>[] = []
    const look = (node: Nodes) => {
      if ((types as string[]).includes(node.type))
        found.push({ ...node, source: sourceOf(node, text) } as Found<Type>)
      else if ("children" in node) node.children.forEach(look)
    }
    try {
      if (!isNestedTooDeeply(text)) look(parser.parse(text))
    } catch {
      // Thousands of nested quotes overflow the stack. They are shown as they were written.
    }
    return found
  })
}

const sourceOf = ({ position }: Nodes, text: string) =>
  text.slice(position!.start.offset, position!.end.offset)

/**
 * Replaces nodes of a block by what `write` returns for them. `names` are those of link definitions elsewhere in the
 * text: Markdown only recognises a reference that is defined.
 */
export function replaceNodes<Node extends Nodes & { source: string }>(
  block: string,
  names: readonly string[],
  find: (text: string) => Node[],
  write: (node: Node, before: string) => string,
): string {
  const words = block.toLowerCase()
  const used = names.filter(name => words.includes(`[${name}]`))
  const definitionLines = `${used.map(name => `[${name}]: .`).join("\n")}\n\n`
  const text = definitionLines + block
  let result = ""
  let end = definitionLines.length
  for (const node of find(text)) {
    const from = node.position!.start.offset!
    if (from < definitionLines.length) continue
    result += text.slice(end, from)
    result += write(node, result)
    end = from + node.source.length
  }
  return result + text.slice(end)
}
