import type { ChatAdmission } from "../../common/chat-admission.ts"
import type { RuntimeEvent } from "../../common/runtime-event.ts"

export interface ContentBlock {
  type: string
  [field: string]: unknown
}

export interface ChatMessage {
  id?: string
  role: string
  content?: string | ContentBlock[]
  text?: string
  /** Seconds since 1970, or milliseconds when above 10^12. */
  timestamp?: number
  toolCallId?: string
  toolName?: string
  stopReason?: string
  errorMessage?: string
  isError?: boolean
  _attachedFiles?: AttachedFile[]
  _turnKey?: string
  _renderKey?: string
  _runId?: string
  [field: string]: unknown
}

export interface AttachedFile {
  fileName: string
  mimeType: string
  fileSize: number
  preview: string | null
  filePath?: string
  gatewayUrl?: string
  externalUrl?: string
  source?: "message-ref" | "tool-result" | "gateway-media"
  userVisible?: boolean
  previewStatus?: "unavailable"
}

export interface StreamingToolRecord {
  id: string
  toolCallId?: string
  name: string
  status: "running" | "completed" | "error"
  durationMs?: number
  summary?: string
  updatedAt: number
}

export interface RunRecord {
  runId: string
  sessionKey?: string
  status: string
  taskPhase?: "continuing" | "verifying"
  continuationRound?: number
  verificationFailures?: string[]
  completionEvidence?: { kind: string; value: string }[]
  blockedReason?: string
  startedAt?: number
  endedAt?: number
  recoveryReason?: string
  canContinue?: boolean
  partialOutput?: string
  assistantText?: string
  thinkingText?: string
  events: RuntimeEvent[]
}

export interface ChatSessionSummary {
  key: string
  sessionId?: string
  label?: string
  displayName?: string
  derivedTitle?: string
  lastMessagePreview?: string
  thinkingLevel?: string
  model?: string
  /** Milliseconds. */
  updatedAt?: number
  status?: string
  hasActiveRun?: boolean
  workspacePath?: string
  /** Made in this window; the gateway doesn't list it yet. */
  createdLocally?: boolean
}

/** The turn in progress, of the shown session or of one in the background. */
export interface RunState {
  sending: boolean
  activeRunId: string | null
  pendingFinal: boolean
  lastUserMessageAt: number | null
  streamingText: string
  streamingMessage: ChatMessage | null
  streamingTools: StreamingToolRecord[]
  pendingToolImages: AttachedFile[]
}

export interface ChatState extends RunState {
  messages: ChatMessage[]
  loading: boolean
  loadingMoreHistory: boolean
  hasMoreHistory: boolean
  error: string | null
  runError: string | null
  runtimeRuns: Record<string, RunRecord>
  admissions: Record<string, ChatAdmission>
  sessions: ChatSessionSummary[]
  /** The gateway has told its sessions once. Until then an empty list says nothing. */
  sessionsListed: boolean
  currentSessionKey: string
  currentAgentId: string
  /** Titles shown in the sidebar, by session key. */
  sessionLabels: Record<string, string>
  /** Milliseconds, by session key. */
  sessionLastActivity: Record<string, number>
  /** When the user last wrote, in milliseconds, by session key. */
  sessionUserActivity: Record<string, number>
  thinkingLevel: string | null
}

export interface ChannelSession {
  agentId: string
  channelType: string
  accountId: string
  channelName?: string
}

export interface ChatSessionActions {
  loadSessions(force?: boolean): Promise<void>
  switchSession(key: string): void
  selectAcpSession(key: string, workspacePath?: string): void
  /** The session leaves the list in any case; `error` is what the host said when the chat is still on disk. */
  deleteSession(key: string): Promise<{ error?: string }>
  deleteSessions(keys: string[]): Promise<{ deletedKeys: string[]; failedKeys: string[] }>
  newSession(): void
  acknowledgeAcpSessionCreated(key: string, workspacePath?: string, firstUserText?: string): void
  renameSession(key: string, label: string): Promise<void>
  setSessionModel(key: string, model: string | null): Promise<void>
  upsertChannelSession(session: ChannelSession): void
  cleanupEmptySession(key?: string): void
  /** `quiet` reloads without disturbing what is shown. */
  loadHistory(quiet?: boolean): Promise<void>
  refresh(): Promise<void>
  clearError(): void
}

export type ChatStore = ChatState & ChatSessionActions
