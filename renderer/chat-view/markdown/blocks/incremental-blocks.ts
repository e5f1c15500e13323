import { rewriteForParser } from "../rules/index.ts"
import { splitBlocks } from "./split-blocks.ts"

/** Characters. About this much at the end of a long text is parsed again each time. */
const tailLength = 4000

/** Caches the beginning of the text that was split last, as far as nothing that follows can change it. */
let cached: { text: string; blocks: string[] } = { text: "", blocks: [] }
let lengthAtLastTry = 0

/**
 * Splits a text into blocks. Only the end of a growing text is parsed again, since it can have hundreds of kilobytes.
 */
export function blocksOf(text: string): string[] {
  if (text.length <= tailLength) return read(text)
  // Many times faster than `startsWith`.
  if (text.slice(0, cached.text.length) !== cached.text) {
    cached = { text: "", blocks: [] }
    lengthAtLastTry = 0
  }
  const blocks = [...cached.blocks, ...read(text.slice(cached.text.length))]
  if (text.length > lengthAtLastTry + tailLength) {
    lengthAtLastTry = text.length
    extendCache(text, blocks)
  }
  return blocks
}

const read = (text: string) => splitBlocks(rewriteForParser(text))

/** Extends the cached beginning if there is a position at which the text can be split for good. */
function extendCache(text: string, blocks: string[]): void {
  const { length } = cached.text
  const end = text.lastIndexOf("\n\n", text.length - tailLength / 2) + 2
  if (end <= length + 2) return
  const beginning = text.slice(length, end)
  const before = [...cached.blocks, ...read(beginning)]
  const after = read(text.slice(end))
  const isSame =
    before.length + after.length === blocks.length &&
    before.every((block, index) => block === blocks[index]) &&
    after.every((block, index) => block === blocks[before.length + index])
  if (isSame) cached = { text: text.slice(0, end), blocks: before }
}
