import type { ImageCandidate } from "./candidates.ts"

/** The start of a task that generates an image. */
export interface ImageGenerationStart {
  sessionKey: string
  taskId: string
  toolCallId?: string
  evidenceId: string
}

/** A report that images are ready, or why there are none. The same image is reported in several ways. */
export interface ImageGenerationEvidence {
  sessionKey?: string
  source: "acp-session-update" | "gateway-chat-message" | "runtime-event" | "transcript-history"
  /** Set if the report is from before the chat was loaded. */
  historical?: true
  taskId?: string
  toolCallId?: string
  evidenceId: string
  caption: string
  /** Set if the caption came with the delivery. Otherwise, it is the default one. */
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

/** Returns a key that is equal for the same images in the same chat, whoever reports them. */
export function imageGenerationEvidenceKey(evidence: ImageGenerationEvidence): string {
  const { sessionKey = "unknown", taskId, toolCallId, evidenceId, candidates } = evidence
  const keys = [...new Set(candidates.map(({ key }) => key))].sort()
  const identity = keys.length > 0 ? keys : ["text-only", taskId ?? toolCallId ?? evidenceId]
  return `${sessionKey}:image-generation:${JSON.stringify(identity)}`
}
