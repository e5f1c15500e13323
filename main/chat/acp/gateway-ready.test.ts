/*
 * Checks that `isGatewayAlive` judges by the connection and not by whether the call succeeds.
 */
import { expect, test, vi } from "vitest"
import { isGatewayAlive } from "./gateway-ready.ts"

const never = new Promise(() => {})

test.each([
  ["responds is alive", () => Promise.resolve({}), true, true],
  [
    "stays connected, but is too busy to respond, is alive",
    () => Promise.reject(new Error("RPC timeout")),
    true,
    true,
  ],
  ["disconnects before it responds isn't alive", () => never, false, false],
])("a gateway that %s", async (_name, rpc, staysConnected, isThere) => {
  // The first check finds a connection, so the polling starts; later checks return
  // `staysConnected`.
  const isConnected = vi.fn(() => staysConnected).mockReturnValueOnce(true)
  expect(await isGatewayAlive({ rpc, isConnected, getStatus: vi.fn() })).toBe(isThere)
})
