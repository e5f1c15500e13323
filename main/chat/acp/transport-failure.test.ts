import { expect, it } from "vitest"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import { gatewayGone } from "../../../gateway/acp/gateway-gone.ts"
import { isAcpTransportFailure } from "./transport-failure.ts"

const ready: GatewayStatus = { state: "running", gatewayReady: true, port: 1 }

it.each([
  ["read ECONNRESET", ready, true],
  ["ACP connection closed", ready, true],
  [gatewayGone, ready, true],
  ["The model refused", ready, false],
  ["The model refused", { ...ready, gatewayReady: false }, true],
  ["The model refused", { ...ready, state: "reconnecting" } as const, true],
  ["The model refused", undefined, true],
  ["ECONNRESET while the attachment was read", ready, false],
  ["Unauthorized: connection closed", undefined, false],
  ["No access: connection closed", ready, false],
  ["Inaccessible: connection closed", ready, true],
])("recognises whether the connection has failed: %s", (text, status, expected) => {
  expect(isAcpTransportFailure(new Error(text), status)).toBe(expected)
})
