import type { Sent } from "../socket.ts"
import { isImage, isToolName, type Refusals } from "./common.ts"

/** For OpenAI's newer API, the Responses. */
export const refusedResponses: Refusals = function* ({ input }) {
  if (typeof input === "string") return
  const idsOf = (type: string) => input.flatMap((item: Sent) => (item.type === type ? item.call_id : []))
  const [calls, results] = [idsOf("function_call"), idsOf("function_call_output")]
  for (const id of calls) if (!results.includes(id)) yield `No tool output found for function call ${id}.`
  for (const id of results)
    if (!calls.includes(id)) yield `No tool call found for function call output with call_id ${id}.`
  for (const [index, item] of input.entries()) {
    const next = input[index + 1]
    if (item.type === "function_call" && !isToolName(item.name))
      yield `Invalid 'input[${index}].name': string does not match pattern.`
    if (item.type === "item_reference" || (item.type === "reasoning" && !item.encrypted_content))
      yield `Item with id '${item.id}' not found. Items are not persisted when \`store\` is set to false.`
    if (
      item.type === "reasoning" &&
      !/function_call$|reasoning/.test(next?.type) &&
      next?.role !== "assistant"
    )
      yield `Item '${item.id}' of type 'reasoning' was provided without its required following item.`
    for (const part of item.role === "user" && Array.isArray(item.content) ? item.content : [])
      if (part.type === "input_image" && !isImage(part.image_url)) yield "You uploaded an unsupported image."
  }
}
