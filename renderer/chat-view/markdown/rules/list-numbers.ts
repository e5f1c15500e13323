import type { List, Nodes, Root } from "mdast"
import { cacheByText } from "../cache-by-text.ts"

/**
 * Keeps the numbers of a list as they were written. Markdown counts up from the first one, and turns "2. …, 5. …" into
 * 2 and 3. Only "1. …, 1. …" is still counted.
 */
export const remarkNumbers = () => (tree: Root, file: { toString(): string }) => {
  const source = String(file)
  const look = (node: Nodes) => {
    if (node.type === "list" && node.ordered) keepNumbers(node, source)
    if ("children" in node) node.children.forEach(look)
  }
  look(tree)
}

function keepNumbers(list: List, source: string): void {
  const starts = list.children.map(({ position }) => position!.start.offset!)
  const numbers = starts.map(start => Number.parseInt(source.slice(start, start + 9), 10))
  if (beginsWithDate(source.slice(starts[0], starts[0]! + 30))) writeNumbers(list, numbers)
  else if (new Set(numbers).size > 1) {
    for (const [index, value] of numbers.entries()) {
      if (index && value !== numbers[index - 1]! + 1)
        list.children[index]!.data = { hProperties: { value: String(value) } }
    }
  }
}

/**
 * Languages with a full stop after the day of a date. German has capital letters for months, "3. März", the others
 * small ones, "3. března".
 */
const capitalMonthLanguages = ["de", "de-AT"]
const smallMonthLanguages = ["cs", "da", "et", "fi", "hr", "nb", "sk", "sl"]

function beginsWithDate(item: string): boolean {
  const month = /^\d{1,2}\. (\p{L}+)(?=[:,]| \S)/u.exec(item)?.[1]
  if (!month) return false
  // Asking for the months of all languages would take longer than a frame.
  const languages = /^\p{Lu}/u.test(month) ? capitalMonthLanguages : smallMonthLanguages
  return languages.some(language => monthsIn(language).includes(month))
}

const monthsIn = cacheByText(100, language => {
  const format = new Intl.DateTimeFormat(language, { day: "numeric", month: "long" })
  return Array.from({ length: 12 }, (_, month) => {
    const parts = format.formatToParts(new Date(2000, month))
    return parts.find(({ type }) => type === "month")!.value
  })
})

/** Turns a list of dates back into text with its numbers: a list's own numbers aren't copied with its text. */
function writeNumbers(list: List, numbers: number[]): void {
  list.data = { ...list.data, hName: "div" }
  list.start = null
  for (const [index, item] of list.children.entries()) {
    item.data = { hName: "div" }
    const number = { type: "text", value: `${numbers[index]}. ` } as const
    const [first] = item.children
    if (first?.type === "paragraph") first.children.unshift(number)
    // The item has no text yet, only its number.
    else item.children.unshift({ type: "paragraph", children: [number], position: item.position })
  }
}
