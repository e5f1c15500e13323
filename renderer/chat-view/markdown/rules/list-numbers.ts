import type { List, Nodes, Root } from "mdast"
import { cacheByText } from "../cache-by-text.ts"

/** Markdown counts on from the first number, and makes "2. …, 5. …" 2 and 3. Here only "1. …, 1. …" is counted. */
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
  if (isDay(source.slice(starts[0], starts[0]! + 30))) writeNumbers(list, numbers)
  else if (new Set(numbers).size > 1) {
    for (const [index, value] of numbers.entries()) {
      if (index && value !== numbers[index - 1]! + 1)
        list.children[index]!.data = { hProperties: { value: String(value) } }
    }
  }
}

/** A full stop stands behind the day in German, "3. März", and where months are written small: "3. března". */
const capitals = ["de", "de-AT"]
const smallLetters = ["cs", "da", "et", "fi", "hr", "nb", "sk", "sl"]

function isDay(item: string): boolean {
  const month = /^\d{1,2}\. (\p{L}+)(?=[:,]| \S)/u.exec(item)?.[1]
  if (!month) return false
  // To ask for all of them takes longer than a frame.
  const languages = /^\p{Lu}/u.test(month) ? capitals : smallLetters
  return languages.some(language => monthsIn(language).includes(month))
}

const monthsIn = cacheByText(100, language => {
  const format = new Intl.DateTimeFormat(language, { day: "numeric", month: "long" })
  return Array.from({ length: 12 }, (_, month) => {
    const parts = format.formatToParts(new Date(2000, month))
    return parts.find(({ type }) => type === "month")!.value
  })
})

/** As words: the numbers of a list are not copied with its text. */
function writeNumbers(list: List, numbers: number[]): void {
  list.data = { ...list.data, hName: "div" }
  list.start = null
  for (const [index, item] of list.children.entries()) {
    item.data = { hName: "div" }
    const number = { type: "text", value: `${numbers[index]}. ` } as const
    const [first] = item.children
    if (first?.type === "paragraph") first.children.unshift(number)
    // Nothing but the number is there yet.
    else item.children.unshift({ type: "paragraph", children: [number], position: item.position })
  }
}
