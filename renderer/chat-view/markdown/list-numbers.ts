import type { List, Nodes, Root } from "mdast"

/** Markdown counts on from the first number, and makes "2. …, 5. …" 2 and 3. Here only "1. …, 1. …" is counted. */
export const remarkNumbers = () => (tree: Root, file: { toString(): string }) => {
  const source = String(file)
  const look = (node: Nodes) => {
    if (node.type === "list" && node.ordered) keepNumbers(node, source)
    if ("children" in node) node.children.forEach(look)
  }
  look(tree)
}

/** "3. März": German and its neighbours have a full stop behind the day. */
const day =
  /^\d+\. (?:januar|februar|märz|mar[st]s?|april|ma[ij]|juni|juli|august|september|oktober|november|de[czs]ember)(?=[:,]| \S)/iu

function keepNumbers(list: List, source: string): void {
  const starts = list.children.map(({ position }) => position!.start.offset!)
  const numbers = starts.map(start => Number.parseInt(source.slice(start, start + 9), 10))
  if (day.test(source.slice(starts[0], starts[0]! + 20))) writeNumbers(list, numbers)
  else if (new Set(numbers).size > 1) {
    for (const [index, value] of numbers.entries()) {
      if (index && value !== numbers[index - 1]! + 1)
        list.children[index]!.data = { hProperties: { value: String(value) } }
    }
  }
}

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
