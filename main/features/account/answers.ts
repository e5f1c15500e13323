import type { PlatformAnswer } from "../../../common/host/apiKey.ts"
import { classifyUpstreamFailure, timeoutFailure, unknownFailure } from "../../../common/upstream-failure.ts"
import { fieldsOf, isPlainObject } from "../../core/plain-object.ts"
import { messageOf, textIn } from "../../core/text-of.ts"

/** How long the application's own requests may take. */
export const ownTimeout = () => AbortSignal.timeout(15_000)

/** What came back, for the page; also when nothing did. `read` gets the body as text, "" when there is none. */
export async function answerOf(
  request: () => Promise<Response>,
  read: (text: string) => unknown = parseBody,
): Promise<PlatformAnswer> {
  try {
    const response = await request()
    return { success: response.ok, status: response.status, body: read(await response.text()) }
  } catch (error) {
    return { success: false, status: 0, error: failureText(error) }
  }
}

/** JSON where it is some; null for nothing. */
export function parseBody(text: string): unknown {
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Why no answer came. */
export function failureText(error: unknown): string {
  const { failure } = classifyUpstreamFailure(error)
  const isTimeout = failure === timeoutFailure || (error instanceof Error && error.name === "TimeoutError")
  if (isTimeout) return "LumarixAI didn't answer in time"
  const isUnreachable = failure !== unknownFailure || messageOf(error) === "fetch failed"
  return isUnreachable ? "LumarixAI can't be reached" : messageOf(error)
}

/** The platform's own words for a failure. */
export function platformErrorText(body: unknown, fallback: string): string {
  const { error, message, msg } = fieldsOf(body)
  const inner = isPlainObject(error) ? [error.message, error.msg] : [error]
  const text = [...inner, message, msg].map(textIn).find(Boolean) ?? fallback
  return text.replace(/^请求访问[:：]\s*[^?？]*[?？]\s*/, "").trim()
}
