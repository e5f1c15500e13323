import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type {
  AcpLoadRequest,
  AcpLoadResult,
  AcpPermissionAnswer,
  AcpPromptRequest,
  AcpPromptResult,
} from "../../../common/host/chat.ts"
import type { AcpRuntimeParts, AcpState } from "./acp-state.ts"
import { endChild } from "./agent-process.ts"
import { cancelSession } from "./cancel-session.ts"
import { createLoadQueue } from "./load-queue.ts"
import { loadSession } from "./load-session.ts"
import { endLivePrompt, respondPermission } from "./permissions.ts"
import { catchUp, reattachRun } from "./reattach.ts"
import type { RecoveryAttachment } from "./recovery-attachment.ts"
import { sendPrompt } from "./send-prompt.ts"

export type AcpChatRuntime = ReturnType<typeof createAcpChatRuntime>

/**
 * The application's side of the conversation with the agent. There is one for the whole application.
 *
 * `send-prompt.ts` sends the user's prompts to the agent's process, which `connection.ts` starts and which forwards them
 * to the gateway. The agent's updates arrive in `session-updates.ts`, its questions in `permissions.ts`.
 *
 * If the process dies, the run continues in the gateway. `run-recovery.ts` then decides what to do about it,
 * `reattach.ts` makes a new process load its session, and `replay-filter.ts` leaves out what the page has already.
 */
export function createAcpChatRuntime(parts: AcpRuntimeParts) {
  const acp: AcpState = {
    ...parts,
    isClosed: false,
    enqueueLoad: createLoadQueue(),
    generationSeq: 0,
    livePrompts: new Map(),
    records: new Map(),
    replays: new Map(),
    permissionSeq: 0,
  }
  return {
    loadSession: (request: AcpLoadRequest): Promise<AcpLoadResult> => loadSession(acp, request),
    sendPrompt: (request: AcpPromptRequest): Promise<AcpPromptResult> => sendPrompt(acp, request),
    cancelSession: (request: { sessionKey: string }) => cancelSession(acp, request),
    respondPermission: (answer: AcpPermissionAnswer) => respondPermission(acp, answer),

    /**
     * Returns the generation under which the page knows a session, or null if the session is neither shown nor running.
     */
    getSessionGeneration(sessionKey: string): number | null {
      const { shown, livePrompts } = acp
      if (shown?.sessionKey === sessionKey) return shown.generation
      return livePrompts.get(sessionKey)?.generation ?? null
    },

    reattachSession: (attachment: RecoveryAttachment, signal: AbortSignal): Promise<void> =>
      acp.enqueueLoad(() => reattachRun(acp, attachment, signal), signal),

    /**
     * To be called when nothing more will be done to recover a run. Ends its prompt if that was reattached, and fetches
     * the end of the reply if the page lacks it.
     */
    releaseRecoverySession(
      settled: Pick<RecoveryAttachment, "sessionKey" | "generation" | "messageId">,
    ): void {
      const prompt = acp.livePrompts.get(settled.sessionKey)
      // A prompt whose own call is pending ends with that call, since the end of the reply may still be on its way.
      if (prompt?.isReattached && prompt.messageId === settled.messageId) endLivePrompt(acp, prompt)
      catchUp(acp, settled)
    },

    /**
     * Ends reattached prompts when the gateway has stopped or its connection is being replaced: they have no pending
     * call that would report it.
     */
    recordGatewayStatus({ state }: GatewayStatus): void {
      if (state === "running") return
      for (const prompt of [...acp.livePrompts.values()].filter(one => one.isReattached)) {
        endLivePrompt(acp, prompt)
        acp.link?.opened.delete(prompt.sessionKey)
      }
      acp.recovery.markConnectionLost(new Error("transport disconnected: the gateway stopped"))
    },

    /** Ends the agent's process. No new one is started. */
    async close(): Promise<void> {
      acp.isClosed = true
      if (acp.link) await endChild(acp.link.child)
    },

    /** Kills the agent's process, when the application can't wait for its end. */
    kill(): void {
      acp.isClosed = true
      acp.link?.child.kill("SIGKILL")
    },
  }
}
