/*
 * Matches two streams that can arrive in either order: the gateway's approval requests, and the
 * runtime events that tell what a tool call does. Whichever comes first is stored under the key of
 * session and tool call, in `#waiting` or `#calls`, until the other arrives and `#decide` runs.
 * That either approves at once or hands over to `ApprovalQuestions`, which also gets approvals
 * whose call isn't reported in time. Both ways answer the gateway through `#resolve`, and record
 * answered ids in `#handled` so that a repeated request is ignored.
 */
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type { AcpPermissionAnswer } from "../../../common/host/chat.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import type { ApprovalUpdatedEvent, RuntimeEvent } from "../../../common/runtime-event.ts"
import { messageOf } from "../../core/text-of.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { logDecision, parseSkillWorkshopApproval, type SkillWorkshopApproval } from "./approval.ts"
import { ApprovalQuestions, type QuestionParts } from "./approval-questions.ts"
import { ExpiringMap } from "./expiring-map.ts"

/**
 * Applies to reported calls and to the ids of answered approvals.
 */
const entryLifetimeMs = 90_000
/**
 * How long an approval waits for its tool call before the user is asked anyway.
 */
const maxWaitMs = 1000

/**
 * The router supplies `resolve` itself, by means of the gateway's `rpc`.
 */
interface RouterParts extends Omit<QuestionParts, "resolve"> {
  gateway: Pick<GatewayManager, "rpc">
  emitRuntimeEvent: (event: ApprovalUpdatedEvent) => void
}

/** A tool call of the skill workshop that is still running. */
interface WorkshopCall {
  /** "conflict" if two events named different actions. */
  action: "apply" | "reject" | "quarantine" | "conflict"
  runId: string
  sessionKey: string
}

/**
 * Answers the gateway's question whether an agent may change skills. Writing a skill is allowed automatically, since
 * the gateway keeps the previous version. For everything else, the user is asked in the chat.
 */
export class SkillWorkshopApprovalRouter {
  readonly #parts: RouterParts
  readonly #questions: ApprovalQuestions
  /** By session and tool call, like `#waiting`. */
  readonly #calls = new ExpiringMap<WorkshopCall>()
  /** Approvals that were requested before their tool call was reported. */
  readonly #waiting = new Map<string, { approval: SkillWorkshopApproval; timer: NodeJS.Timeout }>()
  /** The ids of answered approvals, since the gateway may repeat its question. */
  readonly #handled = new ExpiringMap<true>()

  constructor(parts: RouterParts) {
    this.#parts = parts
    this.#questions = new ApprovalQuestions({ ...parts, resolve: (...answer) => this.#resolve(...answer) })
  }

  /** Handles the gateway's question, or postpones it until its tool call is reported. Ignores other notifications. */
  recordNotification(notification: { method: string; params?: unknown }): void {
    const approval = parseSkillWorkshopApproval(notification)
    // A repeated request for an answered approval must stop here, or it would be approved or asked
    // again.
    if (!approval || approval.expiresAtMs <= Date.now() || this.#handled.get(approval.id)) return
    const call = this.#calls.get(keyOf(approval))
    if (call) this.#decide(approval, call)
    else this.#wait(approval)
  }

  /** Learns from tool calls what the agent wants to change, and drops a session's questions when its run has ended. */
  recordRuntimeEvent(event: RuntimeEvent): void {
    const { sessionKey } = event
    if (!sessionKey) return
    if (event.type === "run.ended") this.#forget(sessionKey)
    if (event.type !== "tool.started" && event.type !== "tool.completed") return
    if (!event.toolCallId || event.name !== "skill_workshop") return
    const key = keyOf({ sessionKey, toolCallId: event.toolCallId })
    // Without a known action the call isn't stored, so a waiting approval goes to the user when
    // its time runs out.
    const action = event.type === "tool.started" && actionIn(event.args)
    if (action) this.#startCall(key, { action, runId: event.runId, sessionKey })
    if (event.type !== "tool.completed") return
    // A completed call needs no approval any more, so a waiting one is dropped. A question already
    // shown stays until it is answered, expires or the run ends.
    this.#calls.delete(key)
    this.#stopWaiting(key)
  }

  #startCall(key: string, call: WorkshopCall): void {
    const known = this.#calls.get(key)
    // A conflict lasts as long as the entry: after "apply" and "reject", another "apply" differs
    // from "conflict" and so remains one. The user is then asked instead of trusting either
    // action.
    if (known && known.action !== call.action) call.action = "conflict"
    this.#calls.set(key, call, Date.now() + entryLifetimeMs)
    // The approval has to leave `#waiting` and its timer must stop before the decision, or the
    // user could be asked about it later as well.
    const approval = this.#stopWaiting(key)
    if (approval) this.#decide(approval, call)
  }

  async respondPermission(answer: AcpPermissionAnswer) {
    const result = await this.#questions.respond(answer)
    // Only a successful answer counts, so that after a failure the question can be answered again.
    if (result?.success) this.#markHandled(answer.requestId)
    return result
  }

  repeatQuestions(sessionKey: string): void {
    this.#questions.repeat(sessionKey)
  }

  /** Drops all questions unless the gateway is running. */
  recordGatewayStatus({ state }: GatewayStatus): void {
    if (state !== "running") this.dispose()
  }

  dispose(): void {
    // Timers are cancelled one by one, since merely emptying the map would let them fire and ask
    // their questions.
    for (const key of [...this.#waiting.keys()]) this.#stopWaiting(key)
    this.#calls.clear()
    this.#handled.clear()
    this.#questions.clear()
  }

  #wait(approval: SkillWorkshopApproval): void {
    const key = keyOf(approval)
    // A repeated request replaces the earlier one. If the old timer kept running, it would delete
    // the new entry.
    this.#stopWaiting(key)
    const timer = setTimeout(
      () => {
        this.#waiting.delete(key)
        // With 400 ms left, the timer runs for 400 ms instead of 1000, and the approval has then
        // expired, so nobody is asked.
        if (approval.expiresAtMs > Date.now()) this.#questions.ask(approval)
      },
      Math.min(maxWaitMs, approval.expiresAtMs - Date.now()),
    )
    this.#waiting.set(key, { approval, timer })
  }

  #stopWaiting(key: string): SkillWorkshopApproval | undefined {
    const waiting = this.#waiting.get(key)
    // Does nothing if no approval is waiting, so callers needn't check first.
    clearTimeout(waiting?.timer)
    this.#waiting.delete(key)
    return waiting?.approval
  }

  #decide(approval: SkillWorkshopApproval, call: WorkshopCall): void {
    // Anything but an undisputed "apply" goes to the user, and so does an approval for which the
    // gateway doesn't accept a single permission.
    if (call.action !== "apply" || !approval.allowedDecisions.includes("allow-once")) {
      this.#questions.ask(approval)
      return
    }
    // Marked before the gateway replies, so a request repeated in the meantime isn't answered
    // twice. The mark also stays if the call fails.
    this.#markHandled(approval.id)
    const { toolCallId } = approval
    const emitOutcome = (outcome: Pick<ApprovalUpdatedEvent, "status" | "message" | "resolution">) =>
      this.#parts.emitRuntimeEvent({
        type: "approval.updated",
        runId: call.runId,
        sessionKey: call.sessionKey,
        toolCallId,
        itemId: `${toolCallId}:workshop-approval`,
        title: "Skill Workshop",
        kind: "plugin",
        phase: "resolved",
        ...outcome,
      })
    // The second handler covers only a failed gateway call; an error thrown while reporting
    // success isn't reported as a failed approval.
    this.#resolve(approval.id, "allow-once").then(
      () => {
        logDecision(approval, "auto_allowed", call.action)
        emitOutcome({ status: "approved", resolution: "auto-allowed" })
      },
      error => {
        logDecision(approval, "rpc_failed", call.action)
        emitOutcome({ status: "failed", message: messageOf(error), resolution: "auto-allow-failed" })
      },
    )
  }

  #resolve(id: string, decision: string): Promise<unknown> {
    return this.#parts.gateway.rpc("plugin.approval.resolve", { id, decision }, 10_000)
  }

  #markHandled(id: string): void {
    this.#handled.set(id, true, Date.now() + entryLifetimeMs)
  }

  /**
   * `#handled` is kept, so a late repetition of an answered request is still ignored after the
   * run.
   */
  #forget(sessionKey: string): void {
    this.#calls.deleteWhere(call => call.sessionKey === sessionKey)
    for (const [key, { approval }] of [...this.#waiting]) {
      if (approval.sessionKey === sessionKey) this.#stopWaiting(key)
    }
    this.#questions.forget(sessionKey)
  }
}

/**
 * Returns undefined for missing or unknown actions, so nothing unfamiliar can count as "apply".
 */
function actionIn(args: unknown): "apply" | "reject" | "quarantine" | undefined {
  const action = isPlainObject(args) ? args.action : undefined
  return action === "apply" || action === "reject" || action === "quarantine" ? action : undefined
}

/**
 * JSON keeps the two parts apart: "a:b" with "c" and "a" with "b:c" give different keys, which
 * plain joining with a colon wouldn't.
 */
const keyOf = ({ sessionKey, toolCallId }: Pick<SkillWorkshopApproval, "sessionKey" | "toolCallId">) =>
  JSON.stringify([sessionKey, toolCallId])
