import { memo, type ReactNode, useMemo } from "react"
import Markdown, { type Components } from "react-markdown"
import remarkGfm from "remark-gfm"
import remarkMath from "remark-math"
import { UnfinishedFormula } from "./formula.tsx"
import { normalizeMathDelimiters } from "./math-delimiters.ts"
import { independentBlocks } from "./split-blocks.ts"
import { completeTableHead, isUnfinishedFormula, openFormulaWithDollars } from "./unfinished.ts"

const plugins = [remarkGfm, remarkMath]
/** A formula in a paragraph of its own, which Markdown would set among words. */
const lonelyFormula = /^\s*\$\$([^$\n]+)\$\$\s*$/

interface MarkdownTextProps {
  text: string
  /** How each element is drawn. Always the same object: another one draws everything anew. */
  elements: Components
  /** More of the text is on its way. */
  isGrowing?: boolean
}

/** Text in Markdown. While it grows, only its last block is read and drawn again. */
export function MarkdownText({ text, elements, isGrowing = false }: MarkdownTextProps): ReactNode {
  const blocks = useMemo(
    () => independentBlocks(normalizeMathDelimiters(isGrowing ? openFormulaWithDollars(text) : text)),
    [text, isGrowing],
  )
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
  if (isGrowing && isUnfinishedFormula(text)) {
    return <UnfinishedFormula source={text.trim().slice(2).trim()} />
  }
  return (
    // The elements decide which addresses lead anywhere.
    <Markdown remarkPlugins={plugins} components={elements} urlTransform={address => address}>
      {isGrowing ? completeTableHead(text) : text.replace(lonelyFormula, (_, source) => `$$\n${source}\n$$`)}
    </Markdown>
  )
})
