import type { ChatAdmission } from "../../common/chat-admission.ts"
import type { StagedAttachment } from "../../common/file-refs.ts"
import type { RunOrigin, RuntimeEvent } from "../../common/runtime-event.ts"
import type { ChatEvent } from "../core/gateway-events/chat-event.ts"

export interface ContentBlock {
  type: string
  [field: string]: unknown
}

/** What the agent that replies doesn't have of what stands above, or soon won't have. */
export type Note = "summedUp" | "missedPictures" | "littleRoom" | "onlyTalks"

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
  /** The first one that goes by a summary of what stands above it. */
  afterSummary?: boolean
  /** Its model was not sent the pictures: it takes none. */
  missedPictures?: boolean
  /** Its model can take only little. */
  littleRoom?: boolean
  /** Its model can't use tools. */
  onlyTalks?: boolean
  _attachedFiles?: AttachedFile[]
  /** Files that its tools have written, as they were before. */
  _baselines?: { path: string; baseline: FileBaseline }[]
  /** Its tool calls that came to nothing, by their ids. */
  _failedCalls?: string[]
  _turnKey?: string
  _renderKey?: string
  _runId?: string
  /** What the user has read of this reply when the next turn began. It stays, whatever the history says later. */
  _displayTextSnapshot?: string
  /** Taken over from the stream: the agent may have written on since. */
  _isPartial?: boolean
  /** The skill that the user has chosen for this turn. */
  _selectedSkill?: { name: string }
  [field: string]: unknown
}

/** A file as it was before an agent wrote it. */
export type FileBaseline =
  { status: "ok"; content: string } | { status: "missing" } | { status: "unavailable"; reason: string }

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
  /** Who asked for the run, known at its end. */
  origin?: RunOrigin
  assistantText?: string
  thinkingText?: string
  /** Without its texts. Of a chat's earlier runs that have ended nothing is kept here. */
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

/** The messages of the shown session. Owned by `history/`. */
export interface HistoryFields {
  messages: ChatMessage[]
  /** Its first load is under way. */
  loading: boolean
  loadingMoreHistory: boolean
  hasMoreHistory: boolean
  thinkingLevel: string | null
}

/** The turn of the shown session. Owned by `turn/`. */
export interface TurnFields extends RunState {
  /** Something that was asked for could not be done. */
  error: string | null
  /** Why the reply has failed. */
  runError: string | null
}

/** What is known of the runs of all sessions. Owned by `runs/`. */
export interface RunFields {
  /** By run id. */
  runtimeRuns: Record<string, RunRecord>
  /** By idempotency key, which is the id of the user's message. */
  admissions: Record<string, ChatAdmission>
}

/** The list of chats, and which one is open. Owned by `sessions/`. */
export interface SessionFields {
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
}

export interface ChatState extends HistoryFields, TurnFields, RunFields, SessionFields {}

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
  removeChannelSession(account: Pick<ChannelSession, "channelType" | "accountId">): void
  cleanupEmptySession(key?: string): void
}

export interface ChatHistoryActions {
  /** `quiet` reloads without disturbing what is shown. */
  loadHistory(quiet?: boolean): Promise<void>
  /** Shows 200 older messages. */
  loadMoreHistory(): Promise<void>
  refresh(): Promise<void>
}

export interface ChatTurnActions {
  /**
   * While a reply is under way the message waits below it. `renderedTexts` has what the page shows of the replies so
   * far, by `_renderKey`: they keep that text, whatever the history says later. False when the message wasn't taken,
   * since its chat is being deleted.
   */
  sendMessage(
    text: string,
    attachments?: readonly StagedAttachment[],
    targetAgentId?: string | null,
    renderedTexts?: ReadonlyMap<string, string>,
    selectedSkill?: { name: string } | null,
  ): Promise<boolean>
  /** Asks for the rest of a run that has stopped early. */
  continueRun(runId: string): Promise<void>
  abortRun(): Promise<void>
  /** The page sees a complete reply while the turn still counts as going on. Does nothing for another chat. */
  endStaleTurn(sessionKey: string): void
  clearError(): void
}

/** What the gateway tells by itself. */
export interface ChatEventActions {
  handleChatEvent(event: ChatEvent): void
  handleRuntimeEvent(event: RuntimeEvent): void
  handleAdmission(admission: ChatAdmission): void
  refreshAdmissions(sessionKey: string, agentId?: string): Promise<void>
}

export type ChatStore = ChatState &
  ChatSessionActions &
  ChatHistoryActions &
  ChatTurnActions &
  ChatEventActions
