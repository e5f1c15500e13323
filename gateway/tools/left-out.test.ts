import { expect, test } from "vitest"
import { requireWhole } from "./left-out.ts"

test.each([
  "// ... rest of the code remains unchanged ...",
  "    # ... resto del código",
  "{/* … existing code … */}",
  "<!-- The rest of the page stays the same -->",
  "/* other styles here */",
  "[Rest of the letter unchanged]",
])("%s stands for what is left out", line => {
  const text = `A\n${line}`
  expect(() => requireWhole("A\nB", text)).toThrow("would replace what it seems to leave out")
  expect(() => requireWhole(`${text}\nB`, text)).not.toThrow()
  expect(() => requireWhole("A", text)).not.toThrow()
})

test.each([
  "// The rest of the arguments are passed on unchanged to the parser",
  "// Existing behaviour unchanged",
  "// Other functions",
  "call(...args)",
  "[…] so the author says",
  'print("Loading...")',
  "...defaults,",
  "[...all].map(one => one.id)",
  "//   ...defaults,",
])("%s belongs to the text", line => expect(() => requireWhole("A", line)).not.toThrow())
