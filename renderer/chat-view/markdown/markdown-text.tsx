import { memo, type ReactNode, useMemo, useState } from "react"
import Markdown, { type Components } from "react-markdown"
import remarkGfm from "remark-gfm"
import remarkMath from "remark-math"
import { UnfinishedFormula } from "./formula.tsx"
import { displayLonelyFormulas, normalizeMathDelimiters } from "./math-delimiters.ts"
import { remarkPrices } from "./prices.ts"
import { remember } from "./remember.ts"
import { independentBlocks } from "./split-blocks.ts"
import { completeTableHead, isUnfinishedFormula, openFormulaWithDollars } from "./unfinished.ts"

const plugins = [remarkGfm, remarkMath, remarkPrices]

interface MarkdownTextProps {
  text: string
  /** How each element is drawn. Always the same object: another one draws everything anew. */
  elements: Components
  /** More of the text is on its way. */
  isGrowing?: boolean
}

/** Text in Markdown. While it grows, only its last block is read and drawn again. */
export function MarkdownText({ text, elements, isGrowing = false }: MarkdownTextProps): ReactNode {
  // A text that is complete from the start is read faster as a whole; one that was cut stays so when it is complete.
  const [isCut, setCut] = useState(isGrowing)
  if (isGrowing && !isCut) setCut(true)
  const blocks = useMemo(() => {
    const normal = displayLonelyFormulas(
      normalizeMathDelimiters(isGrowing ? openFormulaWithDollars(text) : text),
    )
    return isCut ? independentBlocks(normal) : [normal]
  }, [text, isGrowing, isCut])
  return blocks.map((block, index) => (
    <Block
      // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end.
      key={index}
      text={block}
      elements={elements}
      isGrowing={isGrowing && index === blocks.length - 1}
    />
  ))
}

const Block = memo(({ text, elements, isGrowing }: Required<MarkdownTextProps>) => {
  if (!isGrowing) return readerOf(elements)(text)
  if (isUnfinishedFormula(text)) return <UnfinishedFormula source={text.trim().slice(2).trim()} />
  return read(completeTableHead(text), elements)
})

/** Lists or pictures within each other, of which the package takes seconds to find the end. */
const isNestedWithoutEnd = (text: string) =>
  /^[ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+){30}/m.test(text) || /(?:!\[(?:(?!!\[)[^\]])*){30}/.test(text)

/** The package's component is called like the function that it is: it has no state, and its result can be kept. */
function read(text: string, elements: Components): ReactNode {
  const plain = <p className="whitespace-pre-wrap">{text}</p>
  if (isNestedWithoutEnd(text)) return plain
  try {
    // The elements decide which addresses lead anywhere.
    const urlTransform = (address: string) => address
    return Markdown({ children: text, components: elements, remarkPlugins: plugins, urlTransform })
  } catch {
    // Thousands of quotes within each other. A chat that brought the page down would do so at every start.
    return plain
  }
}

const readers = new WeakMap<Components, (text: string) => ReactNode>()

function readerOf(elements: Components) {
  const reader = readers.get(elements) ?? remember(500, text => read(text, elements))
  readers.set(elements, reader)
  return reader
}
