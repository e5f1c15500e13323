import { findAddresses, type NamedAddress } from "./addresses.ts"
import { numberFootnotes } from "./footnotes.ts"
import { blocksOf } from "./long-text.ts"

export interface IndependentBlocks {
  /** Each can be drawn by itself, with those of the addresses that it names. */
  blocks: readonly string[]
  addresses: readonly NamedAddress[]
  /** The footnotes, if there are any. They stand at the end of the text, and are there before it has ended. */
  notes: string
}

export function independentBlocks(text: string): IndependentBlocks {
  const { blocks, notes } = numberFootnotes(blocksOf(text))
  return { blocks, addresses: findAddresses(blocks), notes }
}
