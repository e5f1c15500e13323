import { asMarkdown } from "../rules/index.ts"
import { splitBlocks } from "./split-blocks.ts"

/** The end of a long text that is read anew each time. */
const tailLength = 4000

/** The beginning of the text that was read last, as far as nothing that follows it can change it. */
let settled: { text: string; blocks: string[] } = { text: "", blocks: [] }
let triedAt = 0

/** Cuts a text into blocks. Of one that grows, only the end is read again: it may be hundreds of kilobytes long. */
export function blocksOf(text: string): string[] {
  if (text.length <= tailLength) return read(text)
  // Many times as fast as `startsWith`.
  if (text.slice(0, settled.text.length) !== settled.text) {
    settled = { text: "", blocks: [] }
    triedAt = 0
  }
  const blocks = [...settled.blocks, ...read(text.slice(settled.text.length))]
  if (text.length > triedAt + tailLength) {
    triedAt = text.length
    settle(text, blocks)
  }
  return blocks
}

const read = (text: string) => splitBlocks(asMarkdown(text))

/** Looks for a place at which the text can be cut for good. */
function settle(text: string, blocks: string[]): void {
  const { length } = settled.text
  const end = text.lastIndexOf("\n\n", text.length - tailLength / 2) + 2
  if (end <= length + 2) return
  const beginning = text.slice(length, end)
  // What closes it may still come, and turns all that lies between into a formula.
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
