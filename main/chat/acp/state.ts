import type { ChildProcess } from "node:child_process"
import type { ClientConnection, RequestPermissionOutcome } from "@agentclientprotocol/sdk"
import type { AcpPermissionRequestEnvelope, AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import type { forwardToRenderer } from "../../core/host-api/page-events.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import type { AttachmentAccess, StagedAttachments } from "../attachments/types.ts"
import type { ComposeMediaMessage } from "../compose-message.ts"
import { type AcpTraceInput, appendAcpTrace } from "../trace-ring.ts"
import type { AccessGrant, AcpSessionAccessRegistry } from "./access-grants.ts"
import type { LoadQueue } from "./load-queue.ts"
import type { RunRecoveryCoordinator } from "./run-recovery.ts"
import type { SessionUpdate, UpdateRecord } from "./update-record.ts"

/** One child process and the connection to it. */
export interface AcpLink {
  readonly child: ChildProcess
  readonly connection: ClientConnection
  isInitialized: boolean
  /** The sessions whose updates come over it, with the agent's own ids. */
  readonly opened: Map<string, string>
}

/** The session that the page shows. */
export interface ShownSession {
  readonly sessionKey: string
  readonly generation: number
  /** Unknown while the session is being created. */
  acpSessionId: string | null
  /** Until its first prompt, all that comes is what was said before. */
  isHistorical: boolean
  /** A reply ended while no connection stood: the page lacks its last words. */
  isBehind?: boolean
}

interface PermissionQuestion {
  readonly envelope: AcpPermissionRequestEnvelope
  readonly answer: (outcome: RequestPermissionOutcome) => void
}

/** A prompt in flight. It goes on while the page shows another session. */
export interface LivePrompt {
  readonly sessionKey: string
  readonly acpSessionId: string
  readonly generation: number
  readonly messageId: string
  readonly accessGrant: AccessGrant
  /** Its own call broke off, and its session was attached again. */
  readonly isReattached: boolean
  /** Aborted when the user stops it, perhaps before the agent knows of it. */
  readonly stop: AbortController
  readonly questions: Map<string, PermissionQuestion>
}

/** Collects what the agent sends of a session while it loads it. */
export interface LoadBatch {
  readonly session: ShownSession
  readonly updates: { acpSessionId: string; envelope: AcpSessionUpdateEnvelope }[]
}

/** A session that is being loaded again under the generation that the page has. */
interface Replay {
  readonly sessionKey: string
  readonly generation: number
  readonly newPartOf: (update: SessionUpdate) => SessionUpdate | undefined
  /** Settles with the agent's answer and never fails. */
  readonly done: Promise<void>
}

export interface AcpRuntimeParts {
  gateway: Pick<GatewayManager, "getStatus" | "isConnected" | "rpc">
  sessionAccess: AcpSessionAccessRegistry
  attachmentAccess?: Pick<AttachmentAccess, "resolveAttachment">
  stagedAttachments?: Pick<StagedAttachments, "get" | "getFolder">
  recovery: RunRecoveryCoordinator
  composeMediaMessage: ComposeMediaMessage
  sendToPage: typeof forwardToRenderer
}

/** What the runtime knows. The functions beside this file work on it. */
export interface AcpState extends AcpRuntimeParts {
  link?: AcpLink
  initializing?: Promise<AcpLink>
  /** The application ends, and no new child may start. */
  isClosed: boolean
  shown?: ShownSession
  loading?: LoadBatch
  readonly enqueueLoad: LoadQueue
  /** The number of the last load that worked. */
  generationSeq: number
  /** By session key, one for each session at most. */
  readonly livePrompts: Map<string, LivePrompt>
  /** By session key: for the session shown and those with a run. */
  readonly records: Map<string, UpdateRecord>
  /** By session key. */
  readonly replays: Map<string, Replay>
  permissionSeq: number
}

/** Whether the agent has the shown session open, so that a prompt can be sent. */
export function isShownLoaded({ link, loading, shown }: AcpState): boolean {
  return shown !== undefined && loading?.session !== shown && link?.opened.has(shown.sessionKey) === true
}

export function traceAcp(
  acp: AcpState,
  event: string,
  options: Omit<AcpTraceInput, "source" | "event"> = {},
) {
  const { sessionKey, generation } = acp.shown ?? {}
  appendAcpTrace({ source: "main", event, sessionKey, generation, ...options })
}
