import type { Nodes, PhrasingContent, Root } from "mdast"

const lineBreak = { type: "break" } as const

/**
 * Turns "<br>" into a line break, since a table has no other way to begin a line. Other HTML is shown as it was
 * written.
 */
export const remarkBreaks = () => (tree: Root) =>
  change(tree, child =>
    child.type === "html" && /^(?:<br\s*\/?>\s*)+$/i.test(child.value) ? [lineBreak] : undefined,
  )

/** Keeps the line breaks of a poem, an address or a signature. Markdown would join the lines. */
export const remarkLines = () => (tree: Root, file: { toString(): string }) => {
  const source = String(file)
  const look = (node: Nodes) => {
    if (node.type === "paragraph") {
      const { start, end } = node.position!
      // Without the numbers of sources, which `showSources` has added.
      const written = source.slice(start.offset, end.offset).replace(/ &#91;\d+&#93;/g, "")
      if (!isWrapped(written)) change(node, breakLines)
    } else if ("children" in node) node.children.forEach(look)
  }
  look(tree)
}

/**
 * Whether a paragraph was wrapped at a fixed width, often 80 characters, as in emails and manuals. In a narrower view,
 * its lines would be broken twice.
 */
function isWrapped(paragraph: string): boolean {
  const lines = paragraph.split("\n")
  const full = lines.slice(0, -1)
  if (full.some(({ length }) => length < 55)) return false
  const width = Math.max(...lines.map(({ length }) => length))
  const wouldFit = (line: string, next = "") =>
    line.length + 1 + next.trim().split(/\s/, 1)[0]!.length <= width
  // A program has wrapped the text if the next word would have fitted into none of the lines.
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
