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

/** The agent's process and the connection to it. */
export interface AcpLink {
  readonly child: ChildProcess
  readonly connection: ClientConnection
  isInitialized: boolean
  /** The sessions that are open on this connection: the agent's session ids by session key. */
  readonly opened: Map<string, string>
}

/** The session that the page shows. */
export interface ShownSession {
  readonly sessionKey: string
  readonly generation: number
  /** Null while the session is being created. */
  acpSessionId: string | null
  /** True for a loaded session until its first prompt: all updates before that replay earlier messages. */
  isHistorical: boolean
  /** Set if a reply ended while the connection was lost, and the page lacks its end. */
  isBehind?: boolean
}

interface PermissionQuestion {
  readonly envelope: AcpPermissionRequestEnvelope
  readonly answer: (outcome: RequestPermissionOutcome) => void
}

/** A running prompt. It continues while the page shows another session. */
export interface LivePrompt {
  readonly sessionKey: string
  readonly acpSessionId: string
  readonly generation: number
  readonly messageId: string
  readonly accessGrant: AccessGrant
  /** Whether the prompt's own call was interrupted, and its session loaded again. */
  readonly isReattached: boolean
  /** Aborted when the user stops the prompt, which may not have been sent yet. */
  readonly stop: AbortController
  readonly questions: Map<string, PermissionQuestion>
}

/** The updates that the agent sends while it loads a session. */
export interface LoadBatch {
  readonly session: ShownSession
  readonly updates: { acpSessionId: string; envelope: AcpSessionUpdateEnvelope }[]
}

/** A session that is being loaded again, under the generation that the page has. */
interface Replay {
  readonly sessionKey: string
  readonly generation: number
  readonly newPartOf: (update: SessionUpdate) => SessionUpdate | undefined
  /** Resolves when the agent has responded. Never rejects. */
  readonly done: Promise<void>
}

export interface AcpRuntimeParts {
  gateway: Pick<GatewayManager, "getStatus" | "isConnected" | "rpc">
  sessionAccess: AcpSessionAccessRegistry
  /** Without this and the next field, a prompt can't have attachments. The application always passes both. */
  attachmentAccess?: Pick<AttachmentAccess, "resolveAttachment">
  stagedAttachments?: Pick<StagedAttachments, "get" | "getFolder">
  recovery: RunRecoveryCoordinator
  composeMediaMessage: ComposeMediaMessage
  sendToPage: typeof forwardToRenderer
}

/** The state of the runtime, which the functions in this folder share. */
export interface AcpState extends AcpRuntimeParts {
  link?: AcpLink
  initializing?: Promise<AcpLink>
  /** Set when the application ends: no new process may start. */
  isClosed: boolean
  shown?: ShownSession
  loading?: LoadBatch
  readonly enqueueLoad: LoadQueue
  /** The generation of the latest successful load. */
  generationSeq: number
  /** By session key, so each session has at most one. */
  readonly livePrompts: Map<string, LivePrompt>
  /** By session key, for the shown session and those with a run. */
  readonly records: Map<string, UpdateRecord>
  /** By session key, which is also the agent's session id during a replay. */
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
