import { findNodes, placeOf } from "./parse.ts"
import { remember } from "./remember.ts"

interface Footnote {
  name: string
  /** In Markdown. */
  text: string
}

const footnotesIn = remember(500, block =>
  findNodes(block, "footnoteDefinition").map((node): Footnote => {
    const source = block.slice(...placeOf(node))
    return { name: node.identifier, text: source.slice(source.indexOf("]:") + 2).trim() }
  }),
)

const readNodes = remember(500, text => findNodes(text, "footnoteReference", "footnoteDefinition"))

const digits = "⁰¹²³⁴⁵⁶⁷⁸⁹"
const raised = (number: number) => String(number).replace(/\d/g, digit => digits[Number(digit)]!)

/**
 * Turns the marks of footnotes into raised numbers, and answers the notes as a list for the end of the text. So each
 * block can be drawn apart from the others, and the numbers still go through the whole text.
 */
export function numberFootnotes(blocks: readonly string[]): { blocks: readonly string[]; notes: string } {
  const footnotes = new Map<string, string>()
  for (const block of blocks) {
    if (!block.includes("[^") || !block.includes("]:")) continue
    for (const { name, text } of footnotesIn(block)) if (!footnotes.has(name)) footnotes.set(name, text)
  }
  if (footnotes.size === 0) return { blocks, notes: "" }

  // A mark is only one when its note is in the same text.
  const known = `${[...footnotes.keys()].map(name => `[^${name}]: .`).join("\n")}\n\n`
  const numbered: string[] = []
  const number = (source: string): string => {
    if (!source.includes("[^")) return source
    let result = ""
    let end = known.length
    for (const node of readNodes(known + source)) {
      const [from, to] = placeOf(node)
      if (from < known.length) continue
      result += (known + source).slice(end, from)
      if (node.type === "footnoteReference") {
        if (!numbered.includes(node.identifier)) numbered.push(node.identifier)
        // Two numbers beside each other would be read as one.
        const gap = digits.includes(result.at(-1) ?? " ") ? "\u2009" : ""
        result += gap + raised(numbered.indexOf(node.identifier) + 1)
      }
      end = to
    }
    return result + (known + source).slice(end)
  }
  const texts = blocks.map(number)
  const list: string[] = []
  // A note can have a note.
  for (const name of numbered) list.push(`${list.length + 1}. ${number(footnotes.get(name) ?? "")}`)
  return { blocks: texts, notes: list.length > 0 ? `***\n\n${list.join("\n")}` : "" }
}
