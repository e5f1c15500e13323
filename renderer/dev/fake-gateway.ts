/*
 * Holds one gateway status, chosen from the URL option when the module loads. Start and restart
 * are the same function, which replaces that status unless the option makes it fail.
 */
import type { GatewayStatus } from "../../common/gateway-status.ts"
import type { HostService } from "../../common/host-api.ts"
import { sleep } from "../core/sleep.ts"
import { urlOptions } from "./url-options.ts"

/**
 * With "?gateway=stopped" in the page's URL, the gateway is stopped and can be started. With "?gateway=failing", it
 * fails to start.
 */
const option = urlOptions.get("gateway")

const port = 18789
const running: GatewayStatus = {
  state: "running",
  port,
  gatewayReady: true,
  connectedAt: performance.timeOrigin,
}
const error = "The gateway ended with code 1 before it was ready."

let status: GatewayStatus =
  option === "stopped"
    ? { state: "stopped", port }
    : option === "failing"
      ? { state: "error", port, error }
      : running

async function start(): Promise<{ success: true }> {
  // Without the option the start is immediate; with it, the page has a second in which to show
  // that it waits.
  if (option) await sleep(1000)
  // Thrown before the assignment, so the status stays "error".
  if (option === "failing") throw new Error(error)
  status = running
  return { success: true }
}

export const fakeGatewayState: Pick<HostService<"gateway">, "status" | "start" | "stop" | "restart"> = {
  status: () => status,
  start,
  stop: () => ({ success: true }),
  restart: start,
}
