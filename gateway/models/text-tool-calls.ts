import { isObject } from "../config/parse-json.ts"
import type { ToolDeclaration } from "./model.ts"

/** `input` is the text of the arguments, which is valid JSON only if the model made no mistake. */
type WrittenCall = { name: string; input: string }

const callStart =
  /\{\s*"(?:name|function|tool)"\s*:\s*"([\w-]+)"\s*,\s*"(?:arguments|parameters)"|<function=([\w-]+)>/g
/** What may follow the last call: the end of a code block, of a list, or tags. */
const allowedEnd = /^(?:[\s`;,\])]|\[\/?\w+\]|<[^<>]*>)*$/

/**
 * Returns the tool calls in a reply that ends with one as part of its text. Many small models write their calls like
 * this, or their server doesn't recognise the format, and the calls would have no effect. The model may also be quoting
 * somebody, so the user is asked before such a call changes anything.
 *
 * Text inside a call, such as the content of a file, is never taken for another call.
 */
export function textToolCalls(text: string, tools: ToolDeclaration[]): WrittenCall[] {
  const calls: WrittenCall[] = []
  let end = 0
  for (const { 0: head, 1: name, 2: tag, index } of text.matchAll(callStart)) {
    if (index < end) continue
    const last = tag ? text.indexOf("</function>", index) : text.lastIndexOf("}")
    if (last < index) return []
    if (tag) {
      end = last
      calls.push({ name: tag, input: taggedInput(text.slice(index + head.length, last).trim()) })
      continue
    }
    end = endOfObject(text, index)
    const input = argumentsIn(text.slice(index, end))
    // Passed on as it is, so that the model gets the parser's error as the result.
    if (!input) end = last + 1
    calls.push({ name: name!, input: input ?? text.slice(index, end) })
  }
  const areDeclared = calls.every(call => tools.some(({ name }) => name === call.name))
  return areDeclared && allowedEnd.test(text.slice(end)) ? calls : []
}

/** Converts the parameters between `<function=…>` and its end to JSON, unless they are JSON already. */
function taggedInput(body: string): string {
  if (body.startsWith("{")) return body
  const fields = body.split(/\n?<\/parameter>/).map(part => /<parameter=(\w+)>\n?(.*)/s.exec(part))
  return JSON.stringify(Object.fromEntries(fields.flatMap(field => (field ? [field.slice(1)] : []))))
}

function endOfObject(text: string, begin: number): number {
  let depth = 0
  let isText = false
  for (const { 0: mark, index } of text.slice(begin).matchAll(/\\.|["{}]/gs)) {
    if (mark === '"') isText = !isText
    if (isText) continue
    if (mark === "{") depth++
    if (mark === "}" && --depth === 0) return begin + index + 1
  }
  return text.length
}

/** Returns the arguments of a call as text, or undefined if the call isn't valid JSON. */
function argumentsIn(text: string): string | undefined {
  try {
    const call = JSON.parse(text) as Record<string, unknown>
    const input = "parameters" in call ? call.parameters : call.arguments
    return isObject(input) ? JSON.stringify(input) : String(input)
  } catch {
    return undefined
  }
}
