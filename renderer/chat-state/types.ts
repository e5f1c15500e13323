import type { ChatAdmission } from "../../common/chat-admission.ts"
import type { StagedAttachment } from "../../common/file-refs.ts"
import type { RunOrigin, RuntimeEvent } from "../../common/runtime-event.ts"
import type { ChatEvent } from "../core/gateway-events/chat-event.ts"

export interface ContentBlock {
  type: string
  [field: string]: unknown
}

/**
 * A note above a reply: its model only has a summary of the earlier messages, wasn't sent their images, has a small
 * context window, or can't use tools.
 */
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
  /** Set for the first reply that is based on a summary of the messages above it. */
  afterSummary?: boolean
  /** Set if the images weren't sent, since the model has no vision support. */
  missedPictures?: boolean
  /** Set for one reply of each model whose context window is small. */
  littleRoom?: boolean
  /** Set for a model's first reply if it can't use tools. */
  onlyTalks?: boolean
  _attachedFiles?: AttachedFile[]
  /** The files that the message's tool calls have written, as they were before. */
  _baselines?: { path: string; baseline: FileBaseline }[]
  /** The ids of the message's tool calls that have failed. */
  _failedCalls?: string[]
  _turnKey?: string
  _renderKey?: string
  _runId?: string
  /**
   * The text of this reply that the user had read when the next turn started. It stays, whatever the history says
   * later.
   */
  _displayTextSnapshot?: string
  /** Set if the message was taken over from the stream. The agent may have continued it since. */
  _isPartial?: boolean
  /** The skill that the user has chosen for this message. */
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
  /** The URL of an image or a thumbnail, mostly a data URL. */
  preview: string | null
  filePath?: string
  /** The path of a file at the gateway, such as `/api/chat/media/…`. */
  gatewayUrl?: string
  /** The URL of a file on the web. */
  externalUrl?: string
  source?: "message-ref" | "tool-result" | "gateway-media"
  /** Set if the file is a result of the agent's work, and not only used on the way. */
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
  /** Why the gateway has recovered the run. Not shown so far. */
  recoveryReason?: string
  canContinue?: boolean
  partialOutput?: string
  /** What has started the run. Undefined until it ends. */
  origin?: RunOrigin
  assistantText?: string
  thinkingText?: string
  /** The run's events, without its texts. Empty for a chat's earlier runs that have ended. */
  events: RuntimeEvent[]
}

/** An entry of the list of chats. A `SessionSummary` of the host is something else: it comes from a transcript. */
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
  /** Set while the chat is new: nothing was written in it, or nothing of that has reached the gateway. */
  createdLocally?: boolean
}

/** The turn in progress, of the open session or of one in the background. */
export interface RunState {
  /** Whether a prompt is being sent or answered. */
  sending: boolean
  /** The id of the run that answers the prompt. It is that of the prompt, unless the run resumes another one. */
  activeRunId: string | null
  /** Whether a step of the reply is complete, and more is to come. */
  pendingFinal: boolean
  /** Milliseconds since 1970. When the turn began. */
  lastUserMessageAt: number | null
  /** Always empty: the gateway sends the whole reply so far, which is in `streamingMessage`. */
  streamingText: string
  streamingMessage: ChatMessage | null
  streamingTools: StreamingToolRecord[]
  /** The files that the turn's tools have produced for the reply, not only images. */
  pendingToolImages: AttachedFile[]
}

/** The messages of the open session. Owned by `history/`. */
export interface HistoryFields {
  messages: ChatMessage[]
  /** Whether messages are being loaded, and none are shown yet. */
  loading: boolean
  loadingMoreHistory: boolean
  hasMoreHistory: boolean
  thinkingLevel: string | null
}

/** The turn of the open session. Owned by `turn/`. */
export interface TurnFields extends RunState {
  /** Why something that the user requested has failed. */
  error: string | null
  /** Why the reply has failed. */
  runError: string | null
}

/** The runs of all sessions. Owned by `runs/`. */
export interface RunFields {
  /** By run id. */
  runtimeRuns: Record<string, RunRecord>
  /** By idempotency key, which is the id of the user's message. */
  admissions: Record<string, ChatAdmission>
}

/** The list of chats, and which one is open. Owned by `sessions/`. */
export interface SessionFields {
  sessions: ChatSessionSummary[]
  /** Whether the gateway's sessions have been listed once. Until then, an empty list means nothing. */
  sessionsListed: boolean
  currentSessionKey: string
  currentAgentId: string
  /** Titles shown in the sidebar, by session key. A session's `label` is its name at the gateway. */
  sessionLabels: Record<string, string>
  /** Milliseconds, by session key. */
  sessionLastActivity: Record<string, number>
  /** Milliseconds. When the user last wrote, by session key. */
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
  /**
   * Removes the session from the list, even if the host can't delete it. `error` is the reason if the chat is still on
   * disk.
   */
  deleteSession(key: string): Promise<{ error?: string }>
  /** Removes only those sessions from the list that the host has deleted. */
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
  /** Shows up to 200 older messages. */
  loadMoreHistory(): Promise<void>
  refresh(): Promise<void>
}

export interface ChatTurnActions {
  /**
   * While a reply is in progress, the message is queued below it. `renderedTexts` has what the page shows of the
   * replies so far, by `_renderKey`: they keep that text, whatever the history says later. Returns false if the message
   * is empty or its chat is being deleted.
   */
  sendMessage(
    text: string,
    attachments?: readonly StagedAttachment[],
    targetAgentId?: string | null,
    renderedTexts?: ReadonlyMap<string, string>,
    selectedSkill?: { name: string } | null,
  ): Promise<boolean>
  /** Continues an interrupted run. */
  continueRun(runId: string): Promise<void>
  abortRun(): Promise<void>
  /**
   * Ends the turn of the open chat. To be called when the page shows a complete reply, but the turn still counts as in
   * progress. Ignores other chats.
   */
  endStaleTurn(sessionKey: string): void
  clearError(): void
}

/** Handlers of the gateway's events. */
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
