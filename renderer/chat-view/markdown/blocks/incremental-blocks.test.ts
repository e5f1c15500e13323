import { expect, test } from "vitest"
import { blocksOf } from "./incremental-blocks.ts"

const words = "The quick brown fox jumps over the lazy dog, and thinks about it.".repeat(3)
const formula = "\\[\nx = 1\n\ny = 2\n\\]"
const code = `\`\`\`ts\nconst a = "${words}"\n\n\nconst b = [1]\n\`\`\``
const list = `1. ${words}\n\n2. ${words}\n\n   - one\n\n     \\[ x \\]\n\n3. last`
const paragraphs = [words, formula, code, list, `a\\[0] is ${words}`, `> ${words}`, `$$\na\n\nb\n$$`, words]

test("a growing text is split into the same blocks as a complete one", () => {
  const text = Array.from({ length: 40 }, (_, index) => paragraphs[(index * 5) % paragraphs.length]).join(
    "\n\n",
  )
  for (const part of [text, text.replaceAll("\\]", ")"), text.replaceAll("```", "~~~~")]) {
    const seen: [number, string[]][] = []
    for (let length = 0; length < part.length; length += 997)
      seen.push([length, blocksOf(part.slice(0, length))])
    for (const [length, blocks] of seen) {
      // Another text clears the cache, so the next one is parsed from its start.
      blocksOf("x".repeat(5000))
      expect(blocks, `after ${length}`).toEqual(blocksOf(part.slice(0, length)))
    }
  }
})
