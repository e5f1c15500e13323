import { createNodeFinder, replaceNodes } from "./find-nodes.ts"

const findNotes = createNodeFinder("footnoteDefinition")
const findMarks = createNodeFinder("footnoteReference", "footnoteDefinition")

const digits = "⁰¹²³⁴⁵⁶⁷⁸⁹"
const toSuperscript = (number: number) => String(number).replace(/\d/g, digit => digits[Number(digit)]!)

/**
 * Replaces references to footnotes by superscript numbers, and returns the footnotes as a list for the end of the text.
 * So each block can be rendered on its own, and the numbers still count through the whole text.
 */
export function numberFootnotes(blocks: readonly string[]): { blocks: readonly string[]; notes: string } {
  const footnotes = new Map<string, string>()
  for (const block of blocks) {
    if (!block.includes("[^") || !block.includes("]:")) continue
    for (const { identifier, source } of findNotes(block)) {
      if (!footnotes.has(identifier)) footnotes.set(identifier, source.slice(source.indexOf("]:") + 2).trim())
    }
  }
  if (footnotes.size === 0) return { blocks, notes: "" }

  const names = Array.from(footnotes.keys(), name => `^${name}`)
  const numbered: string[] = []
  const number = (text: string): string => {
    if (!text.includes("[^")) return text
    return replaceNodes(text, names, findMarks, ({ type, identifier }, before) => {
      if (type === "footnoteDefinition") return ""
      if (!numbered.includes(identifier)) numbered.push(identifier)
      // Two adjacent numbers would be read as one.
      const gap = digits.includes(before.at(-1) ?? " ") ? "\u2009" : ""
      return gap + toSuperscript(numbered.indexOf(identifier) + 1)
    })
  }
  const texts = blocks.map(number)
  const list: string[] = []
  // A footnote can refer to another one, which is then added to `numbered`.
  for (const name of numbered) list.push(`${list.length + 1}. ${number(footnotes.get(name) ?? "")}`)
  return { blocks: texts, notes: list.length > 0 ? `***\n\n${list.join("\n")}` : "" }
}
