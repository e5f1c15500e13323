import type { GatewayHealthReason, GatewayHealthSummary } from "./gateway-health.ts"

export type ChannelConnection = "connected" | "error" | "degraded" | "disconnected"

export interface ChannelAccountView {
  accountId: string
  name: string
  configured: boolean
  connected: boolean
  running: boolean
  linked: boolean
  lastError?: string
  status: ChannelConnection
  statusReason?: GatewayHealthReason | "runtime_error"
  isDefault: boolean
  agentId?: string
}

export interface ChannelView {
  channelType: string
  defaultAccountId: string
  status: ChannelConnection
  statusReason?: GatewayHealthReason | "runtime_error"
  /** The default account comes first. */
  accounts: ChannelAccountView[]
}

export interface ChannelAccountsView {
  channels: ChannelView[]
  gatewayHealth: GatewayHealthSummary
}
