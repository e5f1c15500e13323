import type { ImageCandidate } from "./candidates.ts"

/** A task that makes a picture has begun. */
export interface ImageGenerationStart {
  sessionKey: string
  taskId: string
  toolCallId?: string
  evidenceId: string
}

/** Something tells that a picture is there, or why there is none. The same picture is told on several ways. */
export interface ImageGenerationEvidence {
  sessionKey?: string
  source: "acp-session-update" | "gateway-chat-message" | "runtime-event" | "transcript-history"
  /** It was told before the chat was opened. */
  historical?: true
  taskId?: string
  toolCallId?: string
  evidenceId: string
  caption: string
  /** The caption is the delivery's own. */
  authoritativeCaption?: true
  candidates: readonly ImageCandidate[]
  transcriptMessageId?: string
}

export const defaultCaption = "Generated image is ready."

export const captionFields = (caption: string | undefined) => ({
  caption: caption ?? defaultCaption,
  ...(caption !== undefined && { authoritativeCaption: true as const }),
})

export const joinedKeys = (candidates: readonly ImageCandidate[]): string =>
  candidates.map(({ key }) => key).join("|") || "text-only"

export const startOf = (sessionKey: string, taskId: string, toolCallId?: string): ImageGenerationStart => ({
  sessionKey,
  taskId,
  ...(toolCallId && { toolCallId }),
  evidenceId: `start:${sessionKey}:${toolCallId ?? "unknown"}:${taskId}`,
})

/** The same for the same pictures in the same chat, wherever they are told of. */
export function imageGenerationEvidenceKey(evidence: ImageGenerationEvidence): string {
  const { sessionKey = "unknown", taskId, toolCallId, evidenceId, candidates } = evidence
  const keys = [...new Set(candidates.map(({ key }) => key))].sort()
  const identity = keys.length > 0 ? keys : ["text-only", taskId ?? toolCallId ?? evidenceId]
  return `${sessionKey}:image-generation:${JSON.stringify(identity)}`
}
