export type GatewayState = "stopped" | "starting" | "running" | "reconnecting" | "error"

/** The gateway always listens here. */
export const defaultGatewayPort = 18789

/** Where the gateway's life cycle stands. The page gets the whole record at every change. */
export interface GatewayStatus {
  state: GatewayState
  port: number
  pid?: number
  /** Epoch milliseconds of the last completed handshake. */
  connectedAt?: number
  /** Milliseconds since `connectedAt` at the last update, not a live clock. */
  uptime?: number
  /** False while the gateway answers but its subsystems are still loading. */
  gatewayReady?: boolean
  /** The last failed start; it outlives a later start that works. */
  error?: string
  reconnectAttempts?: number
  startupErrorCode?: "windows-process-init"
  startupExitCode?: number
}
