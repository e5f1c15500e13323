import { findAddresses, type NamedAddress } from "./addresses.ts"
import { numberFootnotes } from "./footnotes.ts"
import { blocksOf } from "./long-text.ts"

export interface IndependentBlocks {
  /** Each block can be rendered on its own, together with the link definitions that it uses. */
  blocks: readonly string[]
  addresses: readonly NamedAddress[]
  /** The footnotes, or an empty text. They are at the end of the text, even while it still grows. */
  notes: string
}

export function independentBlocks(text: string): IndependentBlocks {
  const { blocks, notes } = numberFootnotes(blocksOf(text))
  return { blocks, addresses: findAddresses(blocks), notes }
}
