import { type Key, memo, type ReactNode, useMemo, useState } from "react"
import Markdown, { type Components } from "react-markdown"
import { addressesFor } from "./blocks/addresses.ts"
import { isNestedWithoutEnd } from "./blocks/endless-nesting.ts"
import { independentBlocks } from "./blocks/independent-blocks.ts"
import { cacheByText } from "./cache-by-text.ts"
import { UnfinishedFormula } from "./formula.tsx"
import { rules } from "./rules/index.ts"
import { remarkLines } from "./rules/lines.ts"
import { closeMarks, completeTableHead, isUnfinishedFormula, openFormulaWithDollars } from "./unfinished.ts"

export interface MarkdownTextProps {
  text: string
  /** Names of addresses that the text uses, when it is a piece of a longer one. */
  addresses?: string
  /** How each element is drawn. Always the same object: another one draws everything anew. */
  elements: Components
  /** Each line of the text begins a new one. Always the same for the same elements. */
  keepsLines?: boolean
  /** More of the text is on its way. */
  isGrowing?: boolean
}

/** Text in Markdown. While it grows, only its last block is read and drawn again. */
export function MarkdownText({
  text,
  addresses = "",
  elements,
  keepsLines = false,
  isGrowing = false,
}: MarkdownTextProps): ReactNode {
  // A text that is complete from the start is read faster as a whole; one that was cut stays so when it is complete.
  const [isCut, setCut] = useState(isGrowing)
  if (isGrowing && !isCut) setCut(true)
  const { blocks, notes, ...found } = useMemo(() => {
    const whole = independentBlocks(isGrowing ? openFormulaWithDollars(text) : text)
    return isCut ? whole : { ...whole, blocks: [whole.blocks.join("")] }
  }, [text, isGrowing, isCut])

  const draw = (block: string, key: Key, isLast: boolean) => (
    <Block
      key={key}
      text={block}
      addresses={[addresses, addressesFor(block, found.addresses)].filter(Boolean).join("\n")}
      elements={elements}
      keepsLines={keepsLines}
      isGrowing={isGrowing && isLast}
    />
  )
  return (
    <>
      {blocks.map((block, index) => draw(block, index, index === blocks.length - 1))}
      {notes && draw(notes, "notes", false)}
    </>
  )
}

const Block = memo(({ text, addresses, elements, keepsLines, isGrowing }: Required<MarkdownTextProps>) => {
  // Ahead of the text: at the end they would stand in whatever is still open there.
  const whole = (shown: string) => (addresses && shown.includes("[") ? `${addresses}\n\n${shown}` : shown)
  if (!isGrowing) return readerOf(elements, keepsLines)(whole(text))
  if (isUnfinishedFormula(text)) return <UnfinishedFormula source={text.trim().slice(2).trim()} />
  return read(whole(completeTableHead(closeMarks(text))), elements, keepsLines)
})

const rulesWithLines = [...rules, remarkLines]

/** The package's component is called like the function that it is: it has no state, and its result can be kept. */
function read(text: string, elements: Components, keepsLines: boolean): ReactNode {
  const plain = <p className="whitespace-pre-wrap">{text}</p>
  if (isNestedWithoutEnd(text)) return plain
  try {
    // The elements decide which addresses lead anywhere.
    const urlTransform = (address: string) => address
    return Markdown({
      children: text,
      components: elements,
      remarkPlugins: keepsLines ? rulesWithLines : rules,
      urlTransform,
    })
  } catch {
    // Thousands of quotes within each other. A chat that brought the page down would do so at every start.
    return plain
  }
}

const readers = new WeakMap<Components, (text: string) => ReactNode>()

function readerOf(elements: Components, keepsLines: boolean) {
  const reader = readers.get(elements) ?? cacheByText(2000, text => read(text, elements, keepsLines))
  readers.set(elements, reader)
  return reader
}
