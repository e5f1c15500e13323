/** Reads the arguments of tool calls. Each agent has its own names for the same fields. */
import type { FileEdit } from "./preview-file.ts"

type Input = Record<string, unknown>

const contentKeys = [
  ...["content", "contents", "text", "body", "data"],
  ...["new_content", "new_string", "newString", "string", "source"],
]
const oldTextKeys = [
  ...["old_string", "oldString", "old_str", "oldStr", "old_text", "oldText"],
  ...["old", "oldContent", "before", "find", "search"],
]
const newTextKeys = [
  ...["new_string", "newString", "new_str", "newStr", "new_text", "newText"],
  ...["new", "newContent", "after", "replace", "replacement"],
]

const firstText = (input: Input, keys: readonly string[]) =>
  keys.map(key => input[key]).find(value => typeof value === "string")

/** Returns the text that a tool has written as a whole file. */
export const writtenText = (input: Input): string | undefined => firstText(input, contentKeys)

/** Returns the passages that a tool has replaced. */
export function editsOf(input: Input): FileEdit[] {
  const own = editOf(input)
  const further = Array.isArray(input.edits) ? input.edits : []
  return [
    ...(own ? [own] : []),
    ...further
      .filter((edit): edit is Input => typeof edit === "object" && edit !== null)
      .map(editOf)
      .filter(edit => edit !== undefined)
      .filter(edit => edit.old !== "" || edit.new !== ""),
  ]
}

function editOf(input: Input): FileEdit | undefined {
  const before = firstText(input, oldTextKeys)
  const after = firstText(input, newTextKeys)
  return before === undefined && after === undefined ? undefined : { old: before ?? "", new: after ?? "" }
}
