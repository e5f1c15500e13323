import type { Sent } from "../socket.ts"
import { type Refusals, typeOf } from "./common.ts"

export const refusedByGoogle: Refusals = function* ({ contents }, url) {
  for (const [index, { role, parts }] of contents.entries()) {
    const calls = parts.filter((part: Sent) => part.functionCall)
    const results = resultsIn(contents[index + 1])
    if (role === "model" && calls.length !== results.length)
      yield "Please ensure that the number of function response parts is equal to the number of function call parts of the function call turn."
    if (calls.length && contents[index - 1]?.role !== "user")
      yield "Please ensure that function call turn comes immediately after a user turn or after a function response turn."
    if (calls.length && url.includes("gemini-3") && !calls[0].thoughtSignature)
      yield "Function call is missing a thought_signature in functionCall parts."
    for (const { text, functionCall, inlineData } of parts) {
      if (text === "") yield "Unable to submit request because it must have a text parameter"
      if (functionCall && !/^[a-z_][\w.:-]{0,63}$/i.test(functionCall.name))
        yield "Invalid function name. Must start with a letter or an underscore."
      if (!inlineData) continue
      const type = typeOf(inlineData.data)
      if (type === "image/gif") yield "Unsupported MIME type: image/gif"
      if (type !== inlineData.mimeType) yield "Unable to process input image."
    }
  }
}

const resultsIn = (content: Sent) => content?.parts.filter((part: Sent) => part.functionResponse) ?? []
