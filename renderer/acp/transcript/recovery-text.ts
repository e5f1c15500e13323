import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import type { AcpTurnGroup } from "../timeline/group-turns.ts"

export type RecoveryText = "recovery.recovering" | "recovery.blocked" | "acp.runCancelled"

/**
 * Returns the text for a run that is being recovered, needs the user's consent to continue, or was stopped. The chat
 * page itself never passes a stopped run: `viewOfPrompts` turns it into null, and the prompt is shown as failed.
 */
export function recoveryText(recovery: AcpRunRecoveryEnvelope | null | undefined): RecoveryText | undefined {
  if (recovery?.state === "recovering") return "recovery.recovering"
  if (recovery?.state === "blocked") return "recovery.blocked"
  if (recovery?.state === "terminal" && recovery.reason) return "acp.runCancelled"
}

/** Returns the turn that a recovery concerns, or its prompt if there is no turn yet. */
export function findRecoveringGroup(
  groups: readonly AcpTurnGroup[],
  recovery: AcpRunRecoveryEnvelope | null | undefined,
): AcpTurnGroup | undefined {
  if (!recovery) return undefined
  const { messageId } = recovery
  return (
    groups.findLast(group => group.kind === "assistant-turn" && group.userMessageId === messageId) ??
    groups.find(group => group.kind === "user" && group.items.some(item => item.messageId === messageId))
  )
}
