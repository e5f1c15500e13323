import { classifyUpstreamFailure, unknownFailure } from "../../common/upstream-failure.ts"
import { messageOf } from "../core/text-of.ts"

/**
 * Returns why a request got no response. The error of `fetch` only says that it failed, the reason is among its causes.
 * For many errors, the text speaks of a model provider.
 */
export function connectionFailure(error: unknown): string {
  const { failure, errorCode } = classifyUpstreamFailure(error)
  if (errorCode === "EAI_AGAIN") return "This computer seems to be offline"
  if (failure !== unknownFailure) return failure.message
  return error instanceof Error && error.cause ? messageOf(error.cause) : messageOf(error)
}
