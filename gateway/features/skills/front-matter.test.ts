import { expect, test } from "vitest"
import { describeBody, readFrontMatter } from "./front-matter.ts"

test.each([
  [
    "---\n\nname: a\nmetadata: { brantlix: { emoji: 📈 } }\n---\nBody",
    { name: "a", metadata: { brantlix: { emoji: "📈" } } },
  ],
  ['---\nname: "a"\ndescription: For this: that\n---\n', { name: "a", description: "For this: that" }],
  ["---\nname:\ndescription: For this: that\n---\n", { name: "", description: "For this: that" }],
  // With backtracking, a regular expression would need minutes for this.
  [`---\na: b: c\nname: d${" ".repeat(200_000)}e\n---\n`, { name: `d${" ".repeat(200_000)}e` }],
  // Long ones aren't parsed as YAML, since some would take the parser minutes.
  [`---\nname: a\nlist: [${" ".repeat(20_000)}]\n---\n`, { name: "a" }],
  ["---\n- a\n---\n", {}],
  ["---\n---\nname: b", {}],
  ["name: a\n---\n", {}],
  ["---\nname: never closed", {}],
])("readFrontMatter reads the fields of %j", (text, fields) => {
  expect(readFrontMatter(text).fields).toEqual(fields)
})

test.each([
  ["# Title\n\n- Does *this*.\nMore", "Does *this*."],
  ["# Title\n## Part", "Title"],
  ["", "No description available."],
])("describeBody takes the description from %j", (body, description) => {
  expect(describeBody(body)).toBe(description)
})
