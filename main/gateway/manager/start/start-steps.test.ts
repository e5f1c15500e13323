import { expect, it, vi } from "vitest"
import { findExistingGateway } from "../../process/existing-gateway.ts"
import { OtherUsersPortError } from "../../process/port-listeners-linux.ts"
import { GatewayStatusHolder } from "../status-holder.ts"
import { buildStartSteps } from "./start-steps.ts"

vi.mock("../../process/existing-gateway.ts")

it("a gateway whose ports other users have taken gets another one, which the status names", async () => {
  const status = new GatewayStatusHolder(18789, { emitStatus() {}, onTransition() {} })
  const steps = buildStartSteps({ status, child: {} } as never, {} as never, () => {})
  const tried: number[] = []
  vi.mocked(findExistingGateway).mockImplementation(async ({ port }) => {
    if (tried.push(port) < 3) throw new OtherUsersPortError()
    return null
  })
  await steps.findExistingGateway()
  const [, own] = tried
  expect(own).toBeGreaterThanOrEqual(20_000)
  expect(tried).toEqual([18789, own, own! + 1])
  expect([steps.port, status.current.port]).toEqual([own! + 1, own! + 1])
})
