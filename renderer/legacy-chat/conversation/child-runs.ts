/** Transcripts of the tasks that an agent has delegated to another one, by session id. Lost when the page reloads. */

import { create } from "zustand"
import { parseInternalTaskCompletion } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage } from "../../chat-state/types.ts"
import { projectHistorySteps } from "../../chat-view/execution-graph/history-steps.ts"
import { type ExecutionStep, topStep } from "../../chat-view/execution-graph/steps.ts"
import { hostApi } from "../../core/host/host-api.ts"

export type ChildTranscripts = Record<string, readonly ChatMessage[]>
export const childTranscripts = create<ChildTranscripts>()(() => ({}))

const childRunsOf = (messages: readonly ChatMessage[]) =>
  messages.flatMap(message => parseInternalTaskCompletion(message) ?? [])

/** Loads the transcripts that are missing. Failed ones are retried with the next change of the chat's messages. */
export async function loadChildTranscripts(
  messages: readonly ChatMessage[],
  isWanted: () => boolean,
): Promise<void> {
  const missing = childRunsOf(messages).filter(({ sessionId }) => !(sessionId in childTranscripts.getState()))
  await Promise.all(
    missing.map(async ({ agentId, sessionId }) => {
      const response = await hostApi.sessions.history({ agentId, sessionId }).catch((error: unknown) => error)
      if (!isWanted()) return
      const { success, messages: found } = (response ?? {}) as { success?: boolean; messages?: unknown }
      if (!success) return console.warn("Failed to load child transcript:", agentId, sessionId, response)
      childTranscripts.setState({ [sessionId]: Array.isArray(found) ? found : [] })
    }),
  )
}

/** Returns the steps of delegated tasks, as branches below the turn that started them. */
export const childSteps = (replies: readonly ChatMessage[], transcripts: ChildTranscripts): ExecutionStep[] =>
  childRunsOf(replies).flatMap(({ sessionKey, sessionId, agentId }) => {
    const messages = transcripts[sessionId]
    if (!messages?.length) return []
    const branch: ExecutionStep = {
      id: `subagent:${sessionId}`,
      label: `${agentId} subagent`,
      status: "completed",
      kind: "system",
      detail: sessionKey,
      depth: 1,
      parentId: topStep,
    }
    const steps = projectHistorySteps({ messages, streamingMessage: null, streamingTools: [] })
    return [
      branch,
      ...steps.map(step => ({
        ...step,
        id: `${sessionId}:${step.id}`,
        depth: step.depth + 1,
        parentId: branch.id,
      })),
    ]
  })
