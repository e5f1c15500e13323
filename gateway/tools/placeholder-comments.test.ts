import { expect, test } from "vitest"
import { rejectPlaceholders } from "./placeholder-comments.ts"

const text = "A line\n".repeat(3) + "Another line of the text\n".repeat(3)

test.each([
  "// ... rest of the code remains unchanged ...",
  "{/* … existing code … */}",
  "<!-- The rest of the page stays the same -->",
  "// Rest of your code",
  "# Keep the rest of the file unchanged.",
  "[Rest of the letter unchanged]",
  "... (the rest of the document remains the same)",
  "# 其余代码保持不变",
])("%s is refused as a placeholder for omitted text", line => {
  const more = `${line}\n${"A new line of the text\n".repeat(10)}`
  expect(() => rejectPlaceholders(text, more)).toThrow("would replace what it seems to leave out")
  expect(() => rejectPlaceholders(text, `${text}\n${more}`)).not.toThrow()
  expect(() => rejectPlaceholders(`${line}\n${text}`, more)).not.toThrow()
})

test.each([
  "# ...",
  "    # ... (resto del código)",
  "// ... other options",
  "<!-- unchanged -->",
  "// Existing code",
])("%s is refused as a placeholder only if the text gets shorter", line => {
  expect(() => rejectPlaceholders(text, `A line\n${line}`)).toThrow("would replace")
  expect(() => rejectPlaceholders(text, `An example:\n${line}\n${text.slice(8)}`)).not.toThrow()
})

test.each([
  "// The rest of the arguments are passed on unchanged to the parser",
  "// Existing behaviour unchanged",
  "# Skip the rest of the line",
  "## Other functions",
  "call(...args)",
  "[…] so the author says",
  'print("Loading...")',
  "...defaults,",
  "...",
  "[...all].map(one => one.id)",
  "//   ...defaults,",
  "*   // ...",
])("%s isn't mistaken for a placeholder", line => expect(() => rejectPlaceholders(text, line)).not.toThrow())
