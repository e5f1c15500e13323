import { type Key, memo, type ReactNode, useMemo, useState } from "react"
import Markdown, { type Components } from "react-markdown"
import type { PluggableList } from "unified"
import { isNestedTooDeeply } from "./blocks/deep-nesting.ts"
import { independentBlocks } from "./blocks/independent-blocks.ts"
import { linkDefinitionsFor } from "./blocks/link-definitions.ts"
import { cacheByText } from "./cache-by-text.ts"
import { remarkFormulas } from "./rules/formulas.ts"
import { rules } from "./rules/index.ts"
import { remarkLines } from "./rules/lines.ts"
import { closeMarks, completeTableHead } from "./unfinished.ts"

export interface MarkdownTextProps {
  text: string
  /** Link definitions that the text uses, if it is a piece of a longer text that contains them elsewhere. */
  linkDefinitions?: string
  /** How each element is rendered. This must always be the same object, since another one re-renders everything. */
  elements: Components
  /**
   * Whether the line breaks of the text are kept. This must always be the same for the same `elements`, by which
   * results are cached.
   */
  keepsLines?: boolean
  /** Whether more of the text is still to come. */
  isGrowing?: boolean
}

/** Renders Markdown. While the text grows, only its last block is parsed and rendered again. */
export function MarkdownText({
  text,
  linkDefinitions = "",
  elements,
  keepsLines = false,
  isGrowing = false,
}: MarkdownTextProps): ReactNode {
  // A text that is complete from the start is parsed faster as a whole. One that was split while it grew stays split.
  const [isCut, setCut] = useState(isGrowing)
  if (isGrowing && !isCut) setCut(true)
  const { blocks, notes, ...found } = useMemo(() => {
    const whole = independentBlocks(text)
    return isCut ? whole : { ...whole, blocks: [whole.blocks.join("")] }
  }, [text, isCut])

  const draw = (block: string, key: Key, isLast: boolean) => (
    <Block
      key={key}
      text={block}
      linkDefinitions={[linkDefinitions, linkDefinitionsFor(block, found.linkDefinitions)]
        .filter(Boolean)
        .join("\n")}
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

const Block = memo(
  ({ text, linkDefinitions, elements, keepsLines, isGrowing }: Required<MarkdownTextProps>) => {
    // The link definitions precede the text. After it, they would become part of whatever is still open there.
    const whole = (shown: string) =>
      linkDefinitions && shown.includes("[") ? `${linkDefinitions}\n\n${shown}` : shown
    if (!isGrowing) return rendererOf(elements, keepsLines)(whole(text))
    return renderMarkdown(whole(completeTableHead(closeMarks(text))), elements, keepsLines, true)
  },
)

/** A second entry of a plug-in only sets its options. */
const rulesWhileGrowing: PluggableList = [...rules, [remarkFormulas, { isGrowing: true }]]

/**
 * Parses a text and renders it. The package's component `Markdown` is called as a function: it has no state, so its
 * result can be cached.
 */
function renderMarkdown(
  text: string,
  elements: Components,
  keepsLines: boolean,
  isGrowing = false,
): ReactNode {
  const plain = <p className="whitespace-pre-wrap">{text}</p>
  if (isNestedTooDeeply(text)) return plain
  try {
    // The elements decide which URLs can be opened.
    const urlTransform = (url: string) => url
    return Markdown({
      children: text,
      components: elements,
      remarkPlugins: [...(isGrowing ? rulesWhileGrowing : rules), ...(keepsLines ? [remarkLines] : [])],
      urlTransform,
    })
  } catch {
    // Thousands of nested quotes overflow the stack. A chat that crashed the page would do so at every start.
    return plain
  }
}

const renderers = new WeakMap<Components, (text: string) => ReactNode>()

function rendererOf(elements: Components, keepsLines: boolean) {
  const renderer =
    renderers.get(elements) ?? cacheByText(2000, text => renderMarkdown(text, elements, keepsLines))
  renderers.set(elements, renderer)
  return renderer
}
