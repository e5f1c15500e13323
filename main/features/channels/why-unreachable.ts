import { classifyUpstreamFailure, unknownFailure } from "../../../common/upstream-failure.ts"
import { connectionFailure } from "../../providers/connection-failure.ts"

/** Explains to the user why a messenger's service hasn't responded. */
export function whyUnreachable(error: unknown, name: string): string {
  // Instead of the service, a firewall or the login page of a network has responded, and not in JSON.
  if (error instanceof SyntaxError) return `${name} can't be reached`
  const { failure, errorCode } = classifyUpstreamFailure(error)
  if (failure === unknownFailure) return connectionFailure(error)
  return failure.category === "dns"
    ? `No connection to ${name}`
    : `${name} can't be reached (${errorCode ?? failure.category})`
}
