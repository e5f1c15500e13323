import type { AcpTimelineItem } from "./types.ts"

/**
 * Finds the start of a tool call that is written as text: `{"name": "read", "arguments"` or `<function=read>`, but not
 * `{"name": "read"}`. The gateway's `textToolCalls` finds the calls to run with the same pattern: change both.
 */
const callStart =
  /\{\s*"(?:name|function|tool)"\s*:\s*"([\w-]+)"\s*,\s*"(?:arguments|parameters)"|<function=([\w-]+)>/
/** What can precede the call, such as `<tool_call>`, `[TOOL_CALLS]` or `[`. */
const openingMark = /(?:<\|?\w+\|?>|\[(?:[A-Z_]+\])?)$/
const codeBefore = /```\w*$/
/** What can follow the call, such as `</tool_call>`, `[/TOOL_CALLS]`, `]` or the end of a code block. */
const closingMarks = /(?:[\s`;,\])]|\[\/\w+\]|<[^<>]*>)*/.source
const end = new RegExp(`(?:\\}|</function>)${closingMarks}$`)
/**
 * Finds text after a call, as in `}\nThen I write`. Without the line break, the brace may be part of an argument:
 * strings in JSON have none.
 */
const textAfterJsonCall = new RegExp(`\\}[^\\S\\n]*(?:</\\w+>)?\\n${closingMarks}\\p{L}`, "u")
const textAfterTagCall = new RegExp(`</function>${closingMarks}\\p{L}`, "u")

/**
 * Removes a tool call from the end of a message. Small models write their calls as text, and the gateway runs them.
 * Each has its own card below, like any other call.
 */
export function removeTextToolCall(said: AcpTimelineItem, tool: string): AcpTimelineItem {
  if (said.kind !== "message-segment" || said.role !== "assistant") return said
  const part = said.parts.at(-1)
  if (part?.kind !== "markdown") return said
  const call = callStart.exec(part.text)
  if (!call || (call[1] ?? call[2]) !== tool || !end.test(part.text)) return said
  const written = part.text.slice(call.index)
  if ((call[1] ? textAfterJsonCall : textAfterTagCall).test(written)) return said
  const text = withoutMarks(part.text.slice(0, call.index), written.includes("```"))
  return { ...said, parts: [...said.parts.slice(0, -1), ...(text ? [{ ...part, text }] : [])] }
}

function withoutMarks(before: string, isCode: boolean): string {
  const text = before.trimEnd()
  const shorter = text.replace(openingMark, "").replace(isCode ? codeBefore : "", "")
  return shorter === text ? text : withoutMarks(shorter, isCode)
}
