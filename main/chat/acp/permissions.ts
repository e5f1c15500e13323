import type {
  RequestPermissionOutcome,
  RequestPermissionRequest,
  RequestPermissionResponse,
} from "@agentclientprotocol/sdk"
import type { AcpFailure, AcpPermissionAnswer, AcpSuccess } from "../../../common/host/chat.ts"
import { type AcpState, type LivePrompt, traceAcp } from "./acp-state.ts"
import { acpFailure } from "./results.ts"
import { livePromptOf } from "./session-updates.ts"

const cancelled: RequestPermissionOutcome = { outcome: "cancelled" }

/**
 * Shows the agent's question in the page, and resolves with the user's answer. Only a running prompt may ask: other
 * questions are cancelled immediately.
 */
export async function requestPermission(
  acp: AcpState,
  params: RequestPermissionRequest,
): Promise<RequestPermissionResponse> {
  const { sessionId: acpSessionId } = params
  const prompt = livePromptOf(acp, acpSessionId)
  if (!prompt) {
    const { sessionKey = "", acpSessionId: activeAcpSessionId } = acp.shown ?? {}
    const reason = acp.livePrompts.has(sessionKey) ? "session-mismatch" : "no-active-prompt"
    const details = { acpSessionId, reason, activeAcpSessionId }
    traceAcp(acp, "permission:ignored", { direction: "upstream", details })
    return { outcome: cancelled }
  }
  const { sessionKey, generation } = prompt
  const requestId = `acp-permission-${Date.now()}-${++acp.permissionSeq}`
  const envelope = { sessionKey, generation, requestId, request: { ...params, sessionId: sessionKey } }
  const { promise, resolve } = Promise.withResolvers<RequestPermissionOutcome>()
  prompt.questions.set(requestId, { envelope, answer: resolve })
  acp.sendToPage("chat:acp-permission-request", envelope)
  const details = { requestId, acpSessionId, optionCount: params.options?.length }
  traceAcp(acp, "permission:forwarded", { sessionKey, generation, direction: "downstream", details })
  return { outcome: await promise }
}

export function respondPermission(acp: AcpState, answer: AcpPermissionAnswer): AcpSuccess | AcpFailure {
  const { sessionKey, requestId, outcome } = answer
  const prompt = acp.livePrompts.get(sessionKey)
  const question = prompt?.questions.get(requestId)
  if (!prompt || !question) return acpFailure("Unknown ACP permission request")
  prompt.questions.delete(requestId)
  question.answer(outcome)
  const { generation } = prompt
  const details = { requestId, outcome: outcome.outcome }
  traceAcp(acp, "permission/responded", { sessionKey, generation, details })
  return { success: true, generation }
}

export function cancelQuestions({ questions }: LivePrompt): void {
  for (const { answer } of questions.values()) answer(cancelled)
  questions.clear()
}

/** Cancels the prompt's questions, and removes it unless another prompt has taken its place. */
export function endLivePrompt(acp: AcpState, prompt: LivePrompt): void {
  if (acp.livePrompts.get(prompt.sessionKey) === prompt) acp.livePrompts.delete(prompt.sessionKey)
  cancelQuestions(prompt)
}
