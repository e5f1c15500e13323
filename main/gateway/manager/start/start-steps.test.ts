import { expect, it, vi } from "vitest"
import { findExistingGateway } from "../../process/existing-gateway.ts"
import { listPortListeners } from "../../process/port-listeners.ts"
import { OtherUsersPortError } from "../../process/port-listeners-linux.ts"
import { GatewayStatusHolder } from "../status-holder.ts"
import { buildStartSteps } from "./start-steps.ts"

vi.mock("../../process/existing-gateway.ts")
vi.mock("../../process/port-listeners.ts")

it("a gateway whose port is taken gets another one, which the status names, and ends no program", async () => {
  const status = new GatewayStatusHolder(18789, { emitStatus() {}, onTransition() {} })
  const steps = buildStartSteps({ status, child: {} } as never, {} as never, () => {})
  const tried: number[] = []
  vi.mocked(findExistingGateway).mockImplementation(async ({ port }) => {
    if (tried.push(port) < 3) throw new OtherUsersPortError()
    return null
  })
  // The user's own program listens on the third port.
  vi.mocked(listPortListeners).mockImplementation(async port => (port === tried[1]! + 1 ? ["1"] : []))
  await steps.findExistingGateway()
  const [, own] = tried
  expect(own).toBeGreaterThanOrEqual(20_000)
  expect(tried).toEqual([18789, own, own! + 2])
  expect([steps.port, status.current.port]).toEqual([own! + 2, own! + 2])
})
