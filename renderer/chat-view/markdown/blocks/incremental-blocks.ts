import { rewriteForParser } from "../rules/index.ts"
import { splitBlocks } from "./split-blocks.ts"

/** Characters. About this much at the end of a long text is parsed again each time. */
const tailLength = 4000

/** Caches the beginning of the text that was split last, as far as nothing that follows can change it. */
let settled: { text: string; blocks: string[] } = { text: "", blocks: [] }
let triedLength = 0

/**
 * Splits a text into blocks. Only the end of a growing text is parsed again, since it can have hundreds of kilobytes.
 */
export function blocksOf(text: string): string[] {
  if (text.length <= tailLength) return read(text)
  // Many times faster than `startsWith`.
  if (text.slice(0, settled.text.length) !== settled.text) {
    settled = { text: "", blocks: [] }
    triedLength = 0
  }
  const blocks = [...settled.blocks, ...read(text.slice(settled.text.length))]
  if (text.length > triedLength + tailLength) {
    triedLength = text.length
    settle(text, blocks)
  }
  return blocks
}

const read = (text: string) => splitBlocks(rewriteForParser(text))

/** Extends the cached beginning if there is a position at which the text can be split for good. */
function settle(text: string, blocks: string[]): void {
  const { length } = settled.text
  const end = text.lastIndexOf("\n\n", text.length - tailLength / 2) + 2
  if (end <= length + 2) return
  const beginning = text.slice(length, end)
  // The closing bracket of a formula may still come, and turn everything in between into that formula.
  if (
    ["[]", "()"].some(
      ([open, close]) => beginning.lastIndexOf(`\\${open}`) > beginning.lastIndexOf(`\\${close}`),
    )
  )
    return
  const before = [...settled.blocks, ...read(beginning)]
  const after = read(text.slice(end))
  const isSame =
    before.length + after.length === blocks.length &&
    before.every((block, index) => block === blocks[index]) &&
    after.every((block, index) => block === blocks[before.length + index])
  if (isSame) settled = { text: text.slice(0, end), blocks: before }
}
