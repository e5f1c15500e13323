import { expect, test, vi } from "vitest"
import { isGatewayAlive } from "./gateway-ready.ts"

const never = new Promise(() => {})

test.each([
  ["answers", () => Promise.resolve({}), true, true],
  ["is too busy to answer", () => Promise.reject(new Error("RPC timeout")), true, true],
  ["ends before it answers", () => never, false, false],
])("a gateway that %s", async (_name, rpc, staysConnected, isThere) => {
  const isConnected = vi.fn(() => staysConnected).mockReturnValueOnce(true)
  expect(await isGatewayAlive({ rpc, isConnected, getStatus: vi.fn() })).toBe(isThere)
})
