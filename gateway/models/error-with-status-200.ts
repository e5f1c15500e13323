import { errorText, parseResponse } from "./parse-error.ts"

const maxErrorLength = 10_000

export class ErrorWithStatus200 extends Error {}

/**
 * Passes a response on, and lets its stream fail at the end if it was an error in JSON. Some services report errors
 * with status 200, in place of an event stream. The SDK finds no events in it, and the reason would be lost.
 */
export function failOnErrorWithStatus200(response: Response): Response {
  if (!response.ok || !response.body || !response.headers.get("content-type")?.startsWith("application/json"))
    return response
  const decoder = new TextDecoder()
  let text = ""
  const watch = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, to) {
      if (text.length < maxErrorLength) text += decoder.decode(piece, { stream: true })
      to.enqueue(piece)
    },
    flush(to) {
      const message = errorIn(text)
      if (message) to.error(new ErrorWithStatus200(message))
    },
  })
  const { status, headers } = response
  return new Response(response.body.pipeThrough(watch), { status, headers })
}

function errorIn(text: string): string | undefined {
  const { error, base_resp } = Object(parseResponse(text))
  if (error) return errorText(error)
  // MiniMax has a format of its own.
  return base_resp?.status_code ? String(base_resp.status_msg) : undefined
}
