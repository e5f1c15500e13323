import type { TFunction } from "i18next"
import type { GatewayStatus } from "../../../../common/gateway-status.ts"
import { isGatewayReady, translateFailure } from "../../../core/gateway-state.ts"
import { type Check, checking, failure, success } from "./check.ts"

/**
 * Returns the gateway's row when the checks run. Unless the gateway is ready, starting or has failed, the row only says
 * that it is awaited. `checkStatusChange` says more once the status changes.
 */
export function checkGateway(status: GatewayStatus, t: TFunction<"setup">): Check {
  if (isGatewayReady(status)) return success(t("runtime.status.gatewayRunning", { port: status.port }))
  if (status.state === "error") return failure(gatewayFailureText(status, t))
  return checking(t(status.state === "starting" ? "runtime.status.starting" : "runtime.status.waiting"))
}

/**
 * Returns the gateway's row after a change of its status. Undefined if the gateway has only stopped, which changes
 * nothing.
 */
export function checkStatusChange(status: GatewayStatus, t: TFunction<"setup">): Check | undefined {
  if (isGatewayReady(status)) return success(t("runtime.status.gatewayRunning", { port: status.port }))
  switch (status.state) {
    case "error":
      return failure(gatewayFailureText(status, t))
    case "starting":
      return checking(t("runtime.status.starting"))
    case "running":
    case "reconnecting":
      return checking(status.error ? translateFailure(status.error) : t("runtime.status.reconnecting"))
    case "stopped":
      return undefined
  }
}

function gatewayFailureText(status: GatewayStatus, t: TFunction<"setup">): string {
  if (status.startupErrorCode === "windows-process-init")
    return t("runtime.status.windowsProcessInit", { code: status.startupExitCode ?? "unknown" })
  return status.error ? translateFailure(status.error) : t("runtime.status.error")
}
