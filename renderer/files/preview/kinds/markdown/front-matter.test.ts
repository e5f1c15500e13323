import { expect, test } from "vitest"
import { splitFrontMatter } from "./front-matter.ts"

test.each([
  ["---\nname: a\n---\n# Title", "name: a", "# Title"],
  ["---\r\nname: a\r\n---\r\n\r\nText", "name: a", "\r\nText"],
  ["---\n  \n---\nText", "", "Text"],
  ["--- \nname: a\n---\n", "", "--- \nname: a\n---\n"],
  ["Text\n---\na\n---", "", "Text\n---\na\n---"],
  ["---\nno end", "", "---\nno end"],
  ["\uFEFF---\nname: a\n---\nText", "name: a", "Text"],
  ['+++\ntitle = "a"\n+++\n# Title', "", "# Title"],
])("splits the front matter from %j", (source, frontMatter, body) => {
  expect(splitFrontMatter(source)).toEqual({ frontMatter, body })
})
