import { expect, test } from "vitest"
import { escapeHidden } from "./hidden-characters.ts"

test.each([
  ["exec: echo \u202e~ fr- mr\u202c", "exec: echo \\u{202e}~ fr- mr\\u{202c}"],
  ["write: invoice\u2066\u200f.txt", "write: invoice\\u{2066}\\u{200f}.txt"],
  ["exec: rm x\rls", "exec: rm x\\u{d}ls"],
  ["exec: ls\u00a0# b; rm x", "exec: ls\\u{a0}# b; rm x"],
  ["exec: a \\\n\tb", "exec: a \\\n\tb"],
  ["exec: echo 👩‍💻 می‌خواهم é", "exec: echo 👩‍💻 می‌خواهم é"],
])("escaping hidden characters turns %j into %j", (title, shown) => {
  expect(escapeHidden(title)).toBe(shown)
})
