import type { GatewayStatus } from "../../../common/gateway-status.ts"
import { textOf } from "../../core/text-of.ts"

// The gateway words its errors for these patterns: its `gatewayGone` matches `losses`, and `errorTextForApplication`
// keeps the texts of `losses` out of all other errors. Change both sides together.
const refusals = /validation|invalid payload|workspace|attachment|auth|forbidden|\baccess\b/i
const losses = /internal error|econnreset|connection closed|transport disconnected/i

/**
 * Whether an error means that the connection to the agent was lost, so that its run may continue. While the gateway
 * isn't ready, every error does, except a refusal.
 */
export function isAcpTransportFailure(error: unknown, status: GatewayStatus | undefined): boolean {
  const text = textOf(error)
  if (refusals.test(text)) return false
  return status?.state !== "running" || status.gatewayReady === false || losses.test(text)
}
