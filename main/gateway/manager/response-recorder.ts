import type { GatewayDiagnostics } from "../../../common/gateway-health.ts"

/** Records when the gateway last responded, and which calls didn't reach it (see `isCoreTransportFailure`). */
export class ResponseRecorder {
  #record: GatewayDiagnostics = { consecutiveHeartbeatMisses: 0, consecutiveRpcFailures: 0 }

  get(): GatewayDiagnostics {
    return { ...this.#record }
  }

  recordResponse() {
    this.#record.lastAliveAt = Date.now()
    this.#record.consecutiveHeartbeatMisses = 0
  }

  rpcSucceeded() {
    this.#record.lastRpcSuccessAt = Date.now()
    this.#record.consecutiveRpcFailures = 0
  }

  rpcFailed(method: string) {
    this.#record.lastRpcFailureAt = Date.now()
    this.#record.lastRpcFailureMethod = method
    this.#record.consecutiveRpcFailures += 1
  }

  heartbeatTimedOut(misses: number) {
    this.#record.lastHeartbeatTimeoutAt = Date.now()
    this.#record.consecutiveHeartbeatMisses = misses
  }

  socketClosed(code: number) {
    this.#record.lastSocketCloseAt = Date.now()
    this.#record.lastSocketCloseCode = code
    this.resetMisses()
  }

  resetMisses() {
    this.#record.consecutiveHeartbeatMisses = 0
  }
}
