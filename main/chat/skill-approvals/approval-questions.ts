import type { PermissionOption } from "@agentclientprotocol/sdk"
import type { AcpPermissionRequestEnvelope } from "../../../common/acp-events.ts"
import type { AcpFailure, AcpPermissionAnswer, AcpSuccess } from "../../../common/host/chat.ts"
import { acpFailure } from "../acp/results.ts"
import { type Decision, logDecision, type SkillWorkshopApproval } from "./approval.ts"
import { ExpiringMap } from "./expiring-map.ts"

export interface QuestionParts {
  resolve: (id: string, decision: Decision) => Promise<unknown>
  emitPermissionRequest: (envelope: AcpPermissionRequestEnvelope) => void
  /** Returns null for a session that is neither shown in the page nor running. */
  getGeneration: (sessionKey: string) => number | null
}

interface Question {
  approval: SkillWorkshopApproval
  generation: number
  isResolving?: boolean
}

/** The approvals that the user is asked for in the chat, like the agent's own questions. */
export class ApprovalQuestions {
  readonly #parts: QuestionParts
  readonly #open = new ExpiringMap<Question>()

  constructor(parts: QuestionParts) {
    this.#parts = parts
  }

  ask(approval: SkillWorkshopApproval): void {
    const { id, sessionKey, expiresAtMs } = approval
    if (this.#open.get(id)) return
    const generation = this.#parts.getGeneration(sessionKey)
    if (generation === null) {
      // Left undecided: another client of the gateway may know whom to ask.
      logDecision(approval, "uncorrelated")
      return
    }
    const question = { approval, generation }
    this.#open.set(id, question, expiresAtMs)
    this.#parts.emitPermissionRequest(toPermissionRequest(question))
    logDecision(approval, "manual_forwarded")
  }

  /** Repeats the open questions of a session for a page that was reloaded. */
  repeat(sessionKey: string): void {
    for (const question of this.#open.values()) {
      if (question.approval.sessionKey !== sessionKey) continue
      question.generation = this.#parts.getGeneration(sessionKey) ?? question.generation
      this.#parts.emitPermissionRequest(toPermissionRequest(question))
    }
  }

  /** Returns null if the question isn't one of these, or has expired. */
  async respond(answer: AcpPermissionAnswer): Promise<AcpSuccess | AcpFailure | null> {
    const question = this.#open.get(answer.requestId)
    if (!question) return null
    const { approval, generation } = question
    if (approval.sessionKey !== answer.sessionKey)
      return acpFailure("Skill Workshop approval session mismatch")
    const decision = chosenDecision(approval, answer)
    if (!decision) return acpFailure("Invalid Skill Workshop approval decision")
    if (question.isResolving) return acpFailure("Skill Workshop approval is already resolving")
    question.isResolving = true
    try {
      await this.#parts.resolve(approval.id, decision)
      this.#open.delete(approval.id)
      logDecision(approval, "manual_resolved", decision)
      return { success: true, generation }
    } catch (error) {
      logDecision(approval, "rpc_failed", decision)
      return acpFailure(error)
    } finally {
      question.isResolving = false
    }
  }

  forget(sessionKey: string): void {
    this.#open.deleteWhere(({ approval }) => approval.sessionKey === sessionKey)
  }

  clear(): void {
    this.#open.clear()
  }
}

function toPermissionRequest({ approval, generation }: Question): AcpPermissionRequestEnvelope {
  const { id, title, sessionKey, toolCallId } = approval
  const options = offeredDecisions(approval).map(
    (optionId): PermissionOption =>
      optionId === "deny"
        ? { optionId, name: "Deny", kind: "reject_once" }
        : { optionId, name: "Allow once", kind: "allow_once" },
  )
  const toolCall = { toolCallId, title, status: "pending" } as const
  return { sessionKey, generation, requestId: id, request: { sessionId: sessionKey, toolCall, options } }
}

function chosenDecision(
  approval: SkillWorkshopApproval,
  { outcome }: AcpPermissionAnswer,
): Decision | undefined {
  if (outcome?.outcome !== "selected") return undefined
  return offeredDecisions(approval).find(decision => decision === outcome.optionId)
}

/** Leaves out "allow-always": nobody should allow for good that skills are removed. */
const offeredDecisions = ({ allowedDecisions }: SkillWorkshopApproval) =>
  allowedDecisions.filter(decision => decision !== "allow-always")
