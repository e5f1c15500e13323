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

/** A sign-in that needs the user: a code to type on a web page, or an address to paste back. */
export type OAuthCode =
  | { provider: string; verificationUri: string; userCode: string; expiresIn: number }
  | { provider: string; mode: "manual"; authorizationUrl: string; message: string }

/** The desktop's key ring: its question is open for a while already, it is settled, or the key ring stays closed. */
export type KeyRingNews = "awaited" | "settled" | "closed"

/** What each channel carries. `unknown` comes from the gateway as it is. */
interface Payloads extends Record<HostEventChannel, unknown> {
  "gateway:status-changed": GatewayStatus
  "gateway:message": unknown
  "gateway:notification": { method: string; params?: unknown }
  "gateway:health-changed": unknown
  "gateway:presence-changed": unknown
  /** `{ message }` with a chat event in it, or the bare parameters of an older gateway's notification. */
  "gateway:chat-message": unknown
  /** Holds `channelId` and `status`. */
  "gateway:channel-status": unknown
  /** No code when a signal ended the gateway. */
  "gateway:exit": { code: number | null }
  /** A bare text tells why the start at launch failed. */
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
  /** Once a second; -1 seconds when the countdown was cancelled. */
  "update:auto-install-countdown": { seconds: number; cancelled?: true }
  /** A route of the page. */
  navigate: string
  "new-chat": undefined
  /** Where the command was installed. */
  "brantlix:cli-installed": string
  "key-ring": KeyRingNews
}

/** The events of a messaging channel's login by QR code, on "channel:<type>-qr" and so on. */
export interface ChannelLoginPayloads extends Record<ChannelLoginStep, unknown> {
  /** `qr` is the image: a data URL, or the bare Base64 of a PNG. */
  qr: { qr: string; raw: string; sessionKey?: string }
  /** `rawAccountId` is the messenger's own name for the account. */
  success: { accountId?: string; rawAccountId?: string; message?: string }
  error: string
}
export type ChannelLoginChannel = `channel:${string}-${ChannelLoginStep}`

/** Every channel on which the page may listen; extensions name their own. */
export type PageEventChannel = HostEventChannel | ChannelLoginChannel | `ext:${string}`

export type HostEventPayload<Channel extends PageEventChannel> = Channel extends HostEventChannel
  ? Payloads[Channel]
  : unknown

/** What follows the channel's name when an event is sent: nothing for an event without payload. */
export type HostEventArguments<Channel extends PageEventChannel> =
  HostEventPayload<Channel> extends undefined ? [] : [payload: HostEventPayload<Channel>]
