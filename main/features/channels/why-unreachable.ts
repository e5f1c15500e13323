import { classifyUpstreamFailure, unknownFailure } from "../../../common/upstream-failure.ts"
import { connectionFailure } from "../../providers/connection-failure.ts"

/** Why a messenger's service has given no answer, in the gateway's words for it. */
export function whyUnreachable(error: unknown, name: string): string {
  // A firewall or the login page of a network answers in its place, and not in JSON.
  if (error instanceof SyntaxError) return `${name} can't be reached`
  const { failure, errorCode } = classifyUpstreamFailure(error)
  if (failure === unknownFailure) return connectionFailure(error)
  return failure.category === "dns"
    ? `No connection to ${name}`
    : `${name} can't be reached (${errorCode ?? failure.category})`
}
