import type { PlatformResponse } from "../../../common/host/apiKey.ts"
import { fieldsOf, isPlainObject } from "../../../common/plain-object.ts"
import { classifyUpstreamFailure, timeoutFailure, unknownFailure } from "../../../common/upstream-failure.ts"
import { messageOf, stringOrEmpty } from "../../core/text-of.ts"

/** The timeout of the application's own requests to the platform. */
export const requestTimeout = () => AbortSignal.timeout(15_000)

/**
 * Sends a request and describes its result for the page. Never rejects: without a response, the status is 0. `read`
 * parses the body, which may be "".
 */
export async function sendForPage(
  request: () => Promise<Response>,
  read: (text: string) => unknown = parseBody,
): Promise<PlatformResponse> {
  try {
    const response = await request()
    return { success: response.ok, status: response.status, body: read(await response.text()) }
  } catch (error) {
    return { success: false, status: 0, error: platformFailureText(error) }
  }
}

/** Returns parsed JSON, the text itself if it isn't JSON, or null if it is empty. */
export function parseBody(text: string): unknown {
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Explains to the user why a request got no response. */
export function platformFailureText(error: unknown): string {
  const { failure } = classifyUpstreamFailure(error)
  const isTimeout = failure === timeoutFailure || (error instanceof Error && error.name === "TimeoutError")
  if (isTimeout) return "LumarixAI didn't answer in time"
  const isUnreachable = failure !== unknownFailure || messageOf(error) === "fetch failed"
  return isUnreachable ? "LumarixAI can't be reached" : messageOf(error)
}

/** Returns the platform's own message for a failure, or else `fallback`. */
export function platformErrorText(body: unknown, fallback: string): string {
  const { error, message, msg } = fieldsOf(body)
  const inner = isPlainObject(error) ? [error.message, error.msg] : [error]
  const text = [...inner, message, msg].map(stringOrEmpty).find(Boolean) ?? fallback
  // Removes a prefix such as "请求访问：/getInfo？".
  return text.replace(/^请求访问[:：]\s*[^?？]*[?？]\s*/, "").trim()
}
