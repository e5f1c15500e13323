import type { AcpTimelineItem } from "./types.ts"

/** How a model can begin a call that it writes, and what can stand before and behind it. */
const beginning =
  /\{\s*"(?:name|function|tool)"\s*:\s*"([\w-]+)"\s*,\s*"(?:arguments|parameters)"|<function=([\w-]+)>/
const markBefore = /(?:<\|?\w+\|?>|\[(?:[A-Z_]+\])?)$/
const codeBefore = /```\w*$/
const marksBehind = /(?:[\s`;,\])]|\[\/\w+\]|<[^<>]*>)*/.source
const end = new RegExp(`(?:\\}|</function>)${marksBehind}$`)
/** Words between two calls. What a call holds in JSON has no line ends. */
const wordsBehind = new RegExp(`\\}[^\\S\\n]*(?:</\\w+>)?\\n${marksBehind}\\p{L}`, "u")
const wordsBehindTag = new RegExp(`</function>${marksBehind}\\p{L}`, "u")

/**
 * Small models write their calls as words, and the gateway carries them out. The call is shown below, as every other:
 * of what was said before it, the rest is left.
 */
export function withoutWrittenCall(said: AcpTimelineItem, tool: string): AcpTimelineItem {
  if (said.kind !== "message-segment" || said.role !== "assistant") return said
  const part = said.parts.at(-1)
  if (part?.kind !== "markdown") return said
  const call = beginning.exec(part.text)
  if (!call || (call[1] ?? call[2]) !== tool || !end.test(part.text)) return said
  const written = part.text.slice(call.index)
  if ((call[1] ? wordsBehind : wordsBehindTag).test(written)) return said
  const text = withoutMarks(part.text.slice(0, call.index), written.includes("```"))
  return { ...said, parts: [...said.parts.slice(0, -1), ...(text ? [{ ...part, text }] : [])] }
}

function withoutMarks(before: string, isCode: boolean): string {
  const text = before.trimEnd()
  const shorter = text.replace(markBefore, "").replace(isCode ? codeBefore : "", "")
  return shorter === text ? text : withoutMarks(shorter, isCode)
}
