/*
 * Reads the tool calls of a message whose shape isn't known, from either of two places: blocks
 * within the content, or a list in a field beside it. Both finders serve a presence check and the
 * extraction, which brings the two forms to one shape.
 */
import { contentBlocks, messageFields } from "./message-content.ts"
import { parseJson } from "./parse-json.ts"

export interface ExtractedToolCall {
  /** Empty if the message has no id for the call. */
  id: string
  name: string
  input: unknown
}

const toolCallBlocks = (message: unknown) =>
  contentBlocks(messageFields(message).content).filter(
    ({ type }) => type === "tool_use" || type === "toolCall",
  )

/** Returns the calls that some models list in a field beside the content, not within it. */
function toolCallList(message: unknown): unknown[] {
  const { tool_calls, toolCalls } = messageFields(message)
  const list = tool_calls ?? toolCalls
  return Array.isArray(list) ? list : []
}

/**
 * Counts calls without a name too, so this can be true where `extractToolCalls` returns an empty
 * array.
 */
export const hasToolCalls = (message: unknown): boolean =>
  toolCallBlocks(message).length > 0 || toolCallList(message).length > 0

export function extractToolCalls(message: unknown): ExtractedToolCall[] {
  const calls = toolCallBlocks(message).flatMap(({ id, name, input, arguments: args }) =>
    typeof name === "string" && name ? { id: idOf(id), name, input: input ?? args } : [],
  )
  // The list is read only if the content gave no named call, so a message that holds its calls in
  // both places doesn't yield them twice.
  if (calls.length) return calls
  return toolCallList(message).flatMap(item => {
    const entry = messageFields(item)
    const { name, arguments: args, input } = entry.function ? messageFields(entry.function) : entry
    if (typeof name !== "string" || !name) return []
    // Arguments given as a string are parsed as JSON. If that yields null or undefined, the string
    // itself becomes the input.
    return {
      id: idOf(entry.id),
      name,
      input: typeof args === "string" ? (parseJson(args) ?? args) : (args ?? input),
    }
  })
}

const idOf = (value: unknown) => (typeof value === "string" ? value : "")
