import { expect, it, vi } from "vitest"
import { assertOwnListener, OtherUsersPortError } from "../../process/port-listeners-linux.ts"
import { GatewayStatusHolder } from "../status-holder.ts"
import { buildStartSteps } from "./start-steps.ts"

vi.mock("../../process/existing-gateway.ts")
vi.mock("../../process/port-listeners-linux.ts", { spy: true })

it("a gateway whose port another user has taken gets another one, which the status names", async () => {
  const status = new GatewayStatusHolder(18789, { emitStatus() {}, onTransition() {} })
  const steps = buildStartSteps({ status, child: {} } as never, {} as never, () => {})
  vi.mocked(assertOwnListener).mockRejectedValueOnce(new OtherUsersPortError())
  await steps.findExistingGateway()
  expect(steps.port).toBeGreaterThanOrEqual(20_000)
  expect(status.current.port).toBe(steps.port)
})
