import { errorText, parseAnswer } from "./parse-error.ts"

const longestError = 10_000

export class ErrorWithStatus200 extends Error {}

/**
 * Some services report an error with status 200, as JSON instead of an event stream. The SDK finds no events in it, and
 * the reason would be lost.
 */
export function throwErrorWithStatus200(answer: Response): Response {
  if (!answer.ok || !answer.body || !answer.headers.get("content-type")?.startsWith("application/json"))
    return answer
  const decoder = new TextDecoder()
  let text = ""
  const watch = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, to) {
      if (text.length < longestError) text += decoder.decode(piece, { stream: true })
      to.enqueue(piece)
    },
    flush(to) {
      const told = errorIn(text)
      if (told) to.error(new ErrorWithStatus200(told))
    },
  })
  const { status, headers } = answer
  return new Response(answer.body.pipeThrough(watch), { status, headers })
}

function errorIn(text: string): string | undefined {
  const { error, base_resp } = Object(parseAnswer(text))
  if (error) return errorText(error)
  // MiniMax has a format of its own.
  return base_resp?.status_code ? String(base_resp.status_msg) : undefined
}
