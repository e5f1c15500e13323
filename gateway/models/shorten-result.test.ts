import { expect, test } from "vitest"
import { shortenResult } from "./shorten-result.ts"

const note = "[… The middle is left out. The whole output can be searched and read in /tmp/a.txt …]"
const output = `${"one\n".repeat(1000)}${note}\n${"two\n".repeat(1000)}`

test("shortenResult fits a small context window, and keeps the path of the whole output", () => {
  const text = shortenResult(output, 4000)
  expect(text.length).toBeGreaterThan(3000)
  expect(text.length).toBeLessThan(3300)
  expect(text).toMatch(/^one\n.*two\n/s)
  expect(text).toContain(note)
  expect(shortenResult(output, 100_000)).toBe(output)
})
