import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type {
  AcpLoadRequest,
  AcpLoadResult,
  AcpPermissionAnswer,
  AcpPromptRequest,
  AcpPromptResult,
} from "../../../common/host/chat.ts"
import { cancelSession } from "./cancel.ts"
import { endChild } from "./child.ts"
import { createLoadQueue } from "./load-queue.ts"
import { loadSession } from "./load-session.ts"
import { endLivePrompt, respondPermission } from "./permissions.ts"
import { sendPrompt } from "./prompt.ts"
import { catchUp, reattachRun } from "./reattach.ts"
import type { RecoveryAttachment } from "./recovery-attachment.ts"
import type { AcpRuntimeParts, AcpState } from "./state.ts"

export type AcpChatRuntime = ReturnType<typeof createAcpChatRuntime>

/**
 * The application's side of the conversation with the agent. There is one for the whole application.
 *
 * `prompt.ts` sends what the user wrote to the agent's process, which `connection.ts` starts and which hands it on to
 * the gateway. What the agent says comes back through `session-updates.ts`, what it asks through `permissions.ts`.
 *
 * When the process dies, the run goes on in the gateway. `run-recovery.ts` then decides what becomes of it,
 * `reattach.ts` has a new process open its session, and `replay-filter.ts` keeps from the page what it has already.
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

    /** The generation under which the page knows the session, if the session is open or at work. */
    getSessionGeneration(sessionKey: string): number | null {
      const { shown, livePrompts } = acp
      if (shown?.sessionKey === sessionKey) return shown.generation
      return livePrompts.get(sessionKey)?.generation ?? null
    },

    reattachSession: (attachment: RecoveryAttachment, signal: AbortSignal): Promise<void> =>
      acp.enqueueLoad(() => reattachRun(acp, attachment, signal), signal),

    releaseRecoverySession(
      settled: Pick<RecoveryAttachment, "sessionKey" | "generation" | "messageId">,
    ): void {
      const prompt = acp.livePrompts.get(settled.sessionKey)
      // A prompt whose own call is open ends with that call: the last words may still be on their way.
      if (prompt?.isReattached && prompt.messageId === settled.messageId) endLivePrompt(acp, prompt)
      catchUp(acp, settled)
    },

    /** With the gateway goes what told of the runs that no open call follows. */
    recordGatewayStatus({ state }: GatewayStatus): void {
      if (state === "running") return
      for (const prompt of [...acp.livePrompts.values()].filter(one => one.isReattached)) {
        endLivePrompt(acp, prompt)
        acp.link?.opened.delete(prompt.sessionKey)
      }
      acp.recovery.markConnectionLost(new Error("transport disconnected: the gateway stopped"))
    },

    /** Ends the agent's process for good. */
    async close(): Promise<void> {
      acp.isClosed = true
      if (acp.link) await endChild(acp.link.child)
    },

    /** For an application that can wait no longer. */
    kill(): void {
      acp.isClosed = true
      acp.link?.child.kill("SIGKILL")
    },
  }
}
