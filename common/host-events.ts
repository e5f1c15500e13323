import type {
  AcpPermissionRequestEnvelope,
  AcpRunRecoveryEnvelope,
  AcpSessionUpdateEnvelope,
} from "./acp-events.ts"
import type { ChannelLoginStep } from "./channel-types.ts"
import type { ChatAdmission } from "./chat-admission.ts"
import type { CronResult } from "./cron-result.ts"
import type { GatewayStatus } from "./gateway-status.ts"
import type { hostEventChannels } from "./ipc-channels.ts"
import type { RuntimeEvent } from "./runtime-event.ts"
import type { UpdateStatus } from "./update-status.ts"

type ValueOf<T> = T[keyof T]
type ChannelTable = typeof hostEventChannels

export type HostEventChannel = ValueOf<{ [Group in keyof ChannelTable]: ValueOf<ChannelTable[Group]> }>

/**
 * A step of a sign-in that the user has to do: enter a code on a web page, or paste the URL at which the browser
 * arrived.
 */
export type OAuthCode =
  | { provider: string; verificationUri: string; userCode: string; expiresIn: number }
  | { provider: string; mode: "manual"; authorizationUrl: string; message: string }

/**
 * The state of the desktop's key ring (`unlockKeyRing`). "awaited": its password prompt has been open for a while.
 * "settled": it is unlocked, or the desktop has none. "closed": the user has left it locked.
 */
export type KeyRingUpdate = "awaited" | "settled" | "closed"

/** The payload of each channel. `unknown` payloads are forwarded from the gateway without a check. */
interface Payloads extends Record<HostEventChannel, unknown> {
  "gateway:status-changed": GatewayStatus
  "gateway:message": unknown
  "gateway:notification": { method: string; params?: unknown }
  "gateway:health-changed": unknown
  "gateway:presence-changed": unknown
  /** `{ message }` with a chat event, or the parameters of an older gateway's notification. */
  "gateway:chat-message": unknown
  /** An object with `channelId` and `status`. */
  "gateway:channel-status": unknown
  /** Null if a signal ended the gateway's process. */
  "gateway:exit": { code: number | null }
  /** A text says why the gateway couldn't be started at launch. */
  "gateway:error": { message: string } | string
  "chat:runtime-event": RuntimeEvent
  "chat:cron-result": CronResult
  "chat:admission": ChatAdmission
  "chat:acp-run-recovery": AcpRunRecoveryEnvelope
  "chat:acp-session-update": AcpSessionUpdateEnvelope
  "chat:acp-permission-request": AcpPermissionRequestEnvelope
  "oauth:code": OAuthCode
  "oauth:success": { provider: string; accountId: string; success: true }
  "oauth:error": { message: string }
  "update:status-changed": UpdateStatus
  /** Sent every second. `seconds` is -1 if the countdown was cancelled. */
  "update:auto-install-countdown": { seconds: number; cancelled?: true }
  /** A route in the page. */
  navigate: string
  "new-chat": undefined
  /** The path of the installed command. */
  "brantlix:cli-installed": string
  "key-ring": KeyRingUpdate
}

/** The events of a login by QR code. Their channels are named "channel:<type>-qr" and so on: see `channelEventName`. */
export interface ChannelLoginPayloads extends Record<ChannelLoginStep, unknown> {
  /** `qr` is the image, as a data URL or as a PNG in Base64. */
  qr: { qr: string; raw: string; sessionKey?: string }
  /** `rawAccountId` is the messenger's id of the account. */
  success: { accountId?: string; rawAccountId?: string; message?: string }
  error: string
}
export type ChannelLoginChannel = `channel:${string}-${ChannelLoginStep}`

/** All channels that the page can subscribe to. Extensions choose the names of their own. */
export type PageEventChannel = HostEventChannel | ChannelLoginChannel | `ext:${string}`

export type HostEventPayload<Channel extends PageEventChannel> = Channel extends HostEventChannel
  ? Payloads[Channel]
  : unknown

/** The arguments after the channel's name when an event is sent: none for an event without a payload. */
export type HostEventArguments<Channel extends PageEventChannel> =
  HostEventPayload<Channel> extends undefined ? [] : [payload: HostEventPayload<Channel>]
