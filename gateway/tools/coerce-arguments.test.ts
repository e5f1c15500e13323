import { expect, test } from "vitest"
import { coerceArguments, resolveToolName } from "./coerce-arguments.ts"
import { edit } from "./edit.ts"
import { read } from "./read.ts"
import { write } from "./write.ts"

const edits = [{ oldText: "1", newText: "2" }]

test.each([
  [edit, { path: "a", edits: JSON.stringify(edits) }, { path: "a", edits }],
  [edit, { path: "a", edits: edits[0] }, { path: "a", edits }],
  [read, { path: "a", offset: "2" }, { path: "a", offset: 2 }],
  // A text stays a text, and a value that can't be converted stays as it is.
  [write, { path: "a", content: "[1]" }, { path: "a", content: "[1]" }],
  [read, { path: "a", offset: "two" }, { path: "a", offset: "two" }],
])("the arguments for %o are converted if possible: %j", (tool, given, expected) =>
  expect(coerceArguments(tool, given)).toEqual(expected),
)

test.each([
  ["functions.read", "read"],
  ["read<|channel|>commentary", "read"],
  ["Read", "read"],
  ["read_file", "read_file"],
  ["mail.read", "mail.read"],
])("the tool name %s is resolved to %s", (name, expected) => expect(resolveToolName(name)).toBe(expected))
