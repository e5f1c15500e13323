import { classifyUpstreamFailure, unknownFailure } from "../../../common/upstream-failure.ts"
import { connectionFailure } from "../../providers/connection-failure.ts"

/** Why a messenger's service has given no answer, in the gateway's words for it. */
export function whyUnreachable(error: unknown, name: string): string {
  const { failure, errorCode } = classifyUpstreamFailure(error)
  if (failure === unknownFailure) return connectionFailure(error)
  return failure.category === "dns"
    ? `No connection to ${name}`
    : `${name} can't be reached (${errorCode ?? failure.category})`
}
