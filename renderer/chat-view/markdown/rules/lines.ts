import type { Nodes, PhrasingContent, Root } from "mdast"

const lineBreak = { type: "break" } as const

/** In a table "<br>" is the only way to begin a line. Other HTML stays as it was written. */
export const remarkBreaks = () => (tree: Root) =>
  change(tree, child =>
    child.type === "html" && /^(?:<br\s*\/?>\s*)+$/i.test(child.value) ? [lineBreak] : undefined,
  )

/** Keeps the lines of a poem, an address or a signature, which Markdown would join. */
export const remarkLines = () => (tree: Root, file: { toString(): string }) => {
  const source = String(file)
  const look = (node: Nodes) => {
    if (node.type === "paragraph") {
      const { start, end } = node.position!
      // Without the numbers of sources, which were added.
      const written = source.slice(start.offset, end.offset).replace(/ &#91;\d+&#93;/g, "")
      if (!isWrapped(written)) change(node, breakLines)
    } else if ("children" in node) node.children.forEach(look)
  }
  look(tree)
}

/** Mails and manuals have lines of some 80 characters, which would be broken once more where there is less room. */
function isWrapped(paragraph: string): boolean {
  const lines = paragraph.split("\n")
  const full = lines.slice(0, -1)
  if (full.some(({ length }) => length < 55)) return false
  const width = Math.max(...lines.map(({ length }) => length))
  const wouldFit = (line: string, next = "") =>
    line.length + 1 + next.trim().split(/\s/, 1)[0]!.length <= width
  // By a program: into none of the lines would the next word have fitted.
  const isFilled = full.length > 1 && !full.some((line, index) => wouldFit(line, lines[index + 1]))
  if (isFilled) return /[\p{L},]\n[\s>]*\p{L}/u.test(paragraph)
  return width <= 100 && /[^\s.:!?]\n[\s>]*\p{Ll}+(?:[\s,.'’-]|$)/u.test(paragraph)
}

function breakLines(child: Nodes, before?: Nodes): Nodes[] | undefined {
  if (child.type !== "text" || !child.value.includes("\n")) return
  const text = before?.type === "break" ? child.value.replace(/^\n/, "") : child.value
  return text
    .split("\n")
    .flatMap((value): PhrasingContent[] => [lineBreak, { type: "text", value }])
    .slice(1)
}

function change(parent: Nodes, replace: (child: Nodes, before?: Nodes) => Nodes[] | undefined): void {
  if (!("children" in parent)) return
  const children: Nodes[] = parent.children
  parent.children = children.flatMap((child, index) => {
    change(child, replace)
    return replace(child, children[index - 1]) ?? [child]
  }) as typeof parent.children
}
