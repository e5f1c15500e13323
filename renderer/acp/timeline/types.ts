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

/** What the agent has reported about the session. Nothing of it is shown so far. */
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

/** A part of a message without interruption: after a tool call or thought, the message continues in a new segment. */
export interface AcpMessageSegment {
  kind: "message-segment"
  id: string
  role: "user" | "assistant"
  messageId: string
  segmentIndex: number
  parts: readonly AcpMessagePart[]
  /** The number of content blocks so far, which is the index of the next one. */
  blockCount: number
  /** Set on a prompt that the agent hasn't confirmed yet (an optimistic update). */
  optimistic?: boolean
  /** Set on a prompt that is waiting to be sent. It stays last until then. */
  queued?: boolean
  /** Set on a prompt that went back to the composer and was replaced by another one. It isn't shown. */
  withdrawn?: boolean
  userPromptTextBlocks?: readonly string[]
  userPromptTextBlocksOptimistic?: boolean
  /** Set if the segment isn't part of the conversation, but made from other evidence. */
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
  /** The files that the call concerns. Not shown so far. */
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
  /** The chosen option, once the agent has accepted the answer. */
  selectedOptionId?: string
  /** Set while the agent has yet to accept the user's answer. */
  answering?: boolean
}

export type AcpMessagePart = AcpMarkdownPart | AcpImagePart | AcpAttachmentPart | AcpErrorPart

export interface AcpMarkdownPart {
  kind: "markdown"
  text: string
}

export interface AcpImagePart {
  kind: "image"
  /** The URL that is drawn. It can be a thumbnail of the file that `fileRef` refers to. */
  source: string
  fileRef?: AttachmentFileRef
  /** Pixels. The size of `source`, which reserves the image's space before it has loaded. */
  size?: { width: number; height: number }
  mimeType?: string
  alt?: string
  /** Identifies the file, like `identity` in the `access` of an attachment. */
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
      /** The file's location, for the host's file actions. */
      target: Extract<ResolvedAttachment, { ok: true }>["target"]
      mimeType: string
      size?: number
    }
