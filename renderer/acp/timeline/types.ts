import type { AttachmentFileRef } from "../../../common/file-refs.ts"
import type { ResolvedAttachment } from "../../../common/host/files.ts"
import type { Note } from "../../chat-state/types.ts"
import type { TimelineItems } from "./timeline-items.ts"

/** The transcript of one chat: what the agent and the user said and did, in the order in which it is shown. */
export interface AcpTimeline {
  /** The session key. */
  sessionId: string
  loadGeneration: number
  itemOrder: readonly string[]
  itemsById: TimelineItems<AcpTimelineItem>
  metadata: AcpTimelineMetadata
  /** The segment that receives the next chunk, by message id. */
  openMessageSegments: ReadonlyMap<string, string>
  /** How many segments each message has had. */
  segmentCounts: ReadonlyMap<string, number>
}

export interface AcpTimelineMetadata {
  title?: unknown
  updatedAt?: unknown
  availableCommands?: unknown
  configOptions?: unknown
  currentModeId?: unknown
  usage?: unknown
}

export type AcpTimelineItem =
  AcpMessageSegment | AcpThoughtItem | AcpToolCallItem | AcpPlanItem | AcpPermissionItem | AcpNoteItem

export interface AcpMessageSegment {
  kind: "message-segment"
  id: string
  role: "user" | "assistant"
  messageId: string
  segmentIndex: number
  parts: readonly AcpMessagePart[]
  /** How many content blocks have been folded in: the index of the next one. */
  blockCount: number
  /** The local echo of a prompt that is being sent. */
  optimistic?: boolean
  /** Waits to be sent, and stands last until then. */
  queued?: boolean
  /** Went back to the input, and another message took its place: it isn't shown. */
  withdrawn?: boolean
  userPromptTextBlocks?: readonly string[]
  userPromptTextBlocksOptimistic?: boolean
  /** Set on segments that this page made from other evidence, not from the conversation. */
  compat?: { source: "image-generation" | "brantlix-media"; evidenceId: string }
}

export interface AcpThoughtItem {
  kind: "thought"
  id: string
  messageId: string
  parts: readonly AcpMessagePart[]
}

export type AcpToolStatus = "pending" | "running" | "completed" | "failed"

export interface AcpToolCallItem {
  kind: "tool-call"
  id: string
  toolCallId: string
  title: string
  toolKind?: string
  status: AcpToolStatus
  input?: unknown
  output?: unknown
  outputParts: readonly AcpMessagePart[]
  locations: readonly unknown[]
  error?: string
  historical: boolean
}

export interface AcpNoteItem {
  kind: "note"
  id: string
  note: Note
}

export interface AcpPlanItem {
  kind: "plan"
  id: string
  entries: readonly unknown[]
}

export interface AcpPermissionOption {
  optionId: string
  name: string
  kind: string
}

export interface AcpPermissionItem {
  kind: "permission"
  id: string
  requestId: string
  toolCallId?: string
  title: string
  options: readonly AcpPermissionOption[]
  status: "pending" | "selected" | "cancelled"
  /** The option that was chosen, once the agent has taken the answer. */
  selectedOptionId?: string
  /** The user has answered, and the agent hasn't taken the answer yet. */
  answering?: boolean
}

export type AcpMessagePart = AcpMarkdownPart | AcpImagePart | AcpAttachmentPart | AcpErrorPart

export interface AcpMarkdownPart {
  kind: "markdown"
  text: string
}

export interface AcpImagePart {
  kind: "image"
  /** What is drawn. It may be a small preview of the file that `fileRef` leads to. */
  source: string
  fileRef?: AttachmentFileRef
  /** Of `source`, in pixels: the picture then has its place before it is there. */
  size?: { width: number; height: number }
  /** The address comes out of the agent's text: nothing is asked of it before the user wants to see it. */
  waits?: boolean
  mimeType?: string
  alt?: string
  mediaIdentity?: string
}

export interface AcpErrorPart {
  kind: "error"
  message: string
}

export interface AcpAttachmentPart {
  kind: "attachment"
  attachmentId: string
  reference: AcpAttachmentReference
  source: "acp-resource" | "brantlix-media"
  evidenceId?: string
  access: AcpAttachmentAccess
}

export interface AcpAttachmentReference {
  uri: string
  name: string
  displayPath?: string
  mimeType?: string
  size?: number
  stagingId?: string
  transcriptMessageId?: string
}

export type AcpAttachmentAccess =
  | { status: "pending" }
  | { status: "unavailable"; reason: string }
  | {
      status: "available"
      /** Two attachments with the same identity are the same file. */
      identity: string
      /** Where the bytes are, for the host's file actions. */
      target: Extract<ResolvedAttachment, { ok: true }>["target"]
      mimeType: string
      size?: number
    }
