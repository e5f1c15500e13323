export type GatewayState = "stopped" | "starting" | "running" | "reconnecting" | "error"

/** The port on which the gateway listens, except in tests that run several gateways. */
export const defaultGatewayPort = 18789

/** The state of the gateway's process. The page gets the whole record at each change. */
export interface GatewayStatus {
  state: GatewayState
  port: number
  pid?: number
  /** Epoch milliseconds. When the last handshake was completed. */
  connectedAt?: number
  /** Milliseconds from `connectedAt` to the last change of the status. Doesn't continue to count. */
  uptime?: number
  /** False until the gateway's subsystems are ready. It may respond to some requests before. */
  gatewayReady?: boolean
  /** Why the last start failed. Remains set when a later start succeeds. */
  error?: string
  reconnectAttempts?: number
  startupErrorCode?: "windows-process-init"
  startupExitCode?: number
}
