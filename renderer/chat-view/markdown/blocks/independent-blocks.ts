import { numberFootnotes } from "./footnotes.ts"
import { blocksOf } from "./incremental-blocks.ts"
import { findLinkDefinitions, type LinkDefinition } from "./link-definitions.ts"

export interface IndependentBlocks {
  /** Each block can be rendered on its own, together with the link definitions that it uses. */
  blocks: readonly string[]
  linkDefinitions: readonly LinkDefinition[]
  /** The footnotes, or an empty text. They are at the end of the text, even while it still grows. */
  notes: string
}

export function independentBlocks(text: string): IndependentBlocks {
  const { blocks, notes } = numberFootnotes(blocksOf(text))
  return { blocks, linkDefinitions: findLinkDefinitions(blocks), notes }
}
