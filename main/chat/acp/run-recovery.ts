import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import type { RunStartedEvent, RuntimeEvent } from "../../../common/runtime-event.ts"
import { messageOf } from "../../core/text-of.ts"
import { acpLog } from "./acp-log.ts"
import { recordOpenWork } from "./open-work.ts"
import {
  createAttachment,
  type PromptRegistration,
  type RecoveryAttachment,
  toEnvelope,
} from "./recovery-attachment.ts"

const maxAttempts = 2
const recoverTimeoutMs = 10_000

export interface RecoveryOptions {
  gateway: { rpc(method: string, params: unknown, timeoutMs: number): Promise<unknown> }
  /** Whether the gateway still exists. The agent's process may notice its end before the status changes. */
  isGatewayAlive(): Promise<boolean>
  /** Loads the session again, so that its updates continue to arrive. */
  reloadSession(attachment: RecoveryAttachment, signal: AbortSignal): Promise<void>
  emitRecovery(envelope: AcpRunRecoveryEnvelope): void
  /** Called at most once for each prompt, when its run has ended or nothing more will be done to recover it. */
  onSettled(settled: Pick<RecoveryAttachment, "sessionKey" | "generation" | "messageId">): void
  acceptedRecoveryTimeoutMs?: number
}

/**
 * Follows the run of each prompt. If the connection to it is lost, or the model's output limit truncates it, the
 * session is loaded again and the gateway asked to continue the run.
 */
export class RunRecoveryCoordinator {
  readonly #options: RecoveryOptions
  readonly #attachments = new Map<string, RecoveryAttachment>()
  /** The last prompt whose run was completed normally, by session. */
  readonly #completed = new Map<string, string>()
  #disposed = false

  constructor(options: RecoveryOptions) {
    this.#options = options
  }

  registerPrompt(prompt: PromptRegistration): void {
    if (this.#disposed) return
    const earlier = this.#attachments.get(prompt.sessionKey)
    if (earlier) abortRecovery(earlier)
    this.#attachments.set(prompt.sessionKey, createAttachment(prompt))
  }

  /** Returns the state of a session's recovery for the page, or null if its run was never lost or truncated. */
  getRecovery(sessionKey: string): AcpRunRecoveryEnvelope | null {
    const attachment = this.#attachments.get(sessionKey)
    return attachment?.recoveryStarted && !this.#disposed ? toEnvelope(attachment) : null
  }

  /** Returns the session's prompt if its run was lost or truncated, and is being recovered or running again. */
  activeRecovery(sessionKey: string): RecoveryAttachment | undefined {
    const attachment = this.#attachments.get(sessionKey)
    const isActive = attachment?.state === "recovering" || attachment?.state === "running"
    return attachment?.recoveryStarted && isActive ? attachment : undefined
  }

  hasCompleted(sessionKey: string, messageId: string): boolean {
    return this.#completed.get(sessionKey) === messageId
  }

  /** Follows a session's run by its events. If the model's output limit has truncated a reply, the recovery starts. */
  recordRuntimeEvent(event: RuntimeEvent) {
    const attachment = event.sessionKey && this.#attachments.get(event.sessionKey)
    if (!attachment || this.#disposed) return
    if (event.type === "run.started") return this.#runStarted(attachment, event)
    if (event.runId !== attachment.runId && event.runId !== attachment.originRunId) return

    // Only the application's own connection was lost. The run may continue, and is recovered if the connection of the
    // prompt was lost, too.
    if (event.type === "run.ended" && event.recoveryReason === "gateway_interrupted") return

    recordOpenWork(attachment.openWork, event)
    if (event.type === "run.blocked") return this.#block(attachment, event.reason)
    if (event.type === "run.ended") {
      if (event.status === "error" && event.stopReason === "length" && attachment.state === "running") {
        return this.#recoverTruncated(attachment)
      }
      if (event.status === "completed") this.#completed.set(attachment.sessionKey, attachment.messageId)
      return this.#end(attachment, event.stopReason ?? event.error)
    }
    if (event.type === "run.completed") {
      this.#completed.set(attachment.sessionKey, attachment.messageId)
      return this.#end(attachment)
    }
    if (event.type === "run.cancelled") this.#end(attachment, event.reason)
  }

  /**
   * To be called when a prompt's connection is lost. The recovery starts once a status says that the gateway is ready.
   * Returns null if the run has already ended.
   */
  markTransportFailure(sessionKey: string, error: unknown): AcpRunRecoveryEnvelope | null {
    const attachment = this.#attachments.get(sessionKey)
    if (!attachment || this.#disposed) return null
    if (attachment.state === "running") {
      this.#startRecovery(attachment, "finalization_stalled")
      this.#report(attachment, messageOf(error))
    }
    return toEnvelope(attachment)
  }

  /**
   * To be called when the connection is lost. Handles only runs that were lost before: the calls of their prompts have
   * ended, and can't report another loss.
   */
  markConnectionLost(error: unknown): void {
    for (const attachment of this.#attachments.values()) {
      if (!attachment.isReloaded || this.#disposed) continue
      if (attachment.state !== "running" && attachment.state !== "recovering") continue
      this.#startRecovery(attachment, "finalization_stalled")
      this.#report(attachment, messageOf(error))
    }
  }

  /** Starts all pending recoveries if the gateway is ready. */
  recordGatewayStatus({ state, gatewayReady }: GatewayStatus): void {
    if (state !== "running" || !gatewayReady) return
    for (const attachment of this.#attachments.values()) this.#schedule(attachment)
  }

  /** Gives up a recovery, but leaves a running prompt alone. */
  cancel(sessionKey: string): void {
    const attachment = this.#attachments.get(sessionKey)
    if (attachment?.state === "recovering" || attachment?.state === "blocked")
      this.#end(attachment, "cancelled")
  }

  dispose(): void {
    this.#disposed = true
    const attachments = [...this.#attachments.values()]
    this.#attachments.clear()
    for (const attachment of attachments) {
      abortRecovery(attachment)
      this.#notifySettled(attachment)
    }
  }

  #runStarted(attachment: RecoveryAttachment, { runId, resumedFromRunId }: RunStartedEvent): void {
    const { state, originRunId } = attachment
    const known = resumedFromRunId ?? runId
    if (state !== "recovering" || (known !== originRunId && known !== attachment.runId)) return
    // An event from before the loss can arrive late. Once the session is loaded again, the gateway is asked to continue
    // the run, and reports its start again.
    if (attachment.attemptController && !attachment.isReloaded) return
    clearTimeout(attachment.acceptedRecoveryTimer)
    Object.assign(attachment, { runId, state: "running", recoveryAccepted: false })
    attachment.openWork.clear()
    this.#report(attachment)
  }

  #recoverTruncated(attachment: RecoveryAttachment) {
    if (attachment.openWork.size > 0) {
      attachment.recoveryStarted = true
      return this.#block(attachment, "length_recovery_unsafe")
    }
    this.#startRecovery(attachment, "length_truncated")
    this.#report(attachment, "length_truncated")
    this.#schedule(attachment)
  }

  #startRecovery(attachment: RecoveryAttachment, recoveryReason: RecoveryAttachment["recoveryReason"]): void {
    abortRecovery(attachment)
    Object.assign(attachment, {
      state: "recovering",
      recoveryStarted: true,
      isReloaded: false,
      recoveryAccepted: false,
      attempt: 0,
      recoveryReason,
      // A pending attempt of an earlier recovery must not delay this one.
      attemptController: undefined,
    } satisfies Partial<RecoveryAttachment>)
  }

  #schedule(attachment: RecoveryAttachment): void {
    const { attemptController, recoveryAccepted, attempt } = attachment
    if (!this.#isRecovering(attachment) || attemptController || recoveryAccepted || attempt >= maxAttempts)
      return
    const own = new AbortController()
    attachment.attemptController = own
    // Runs after the current event has been handled.
    Promise.resolve()
      .then(() => this.#reconcile(attachment, own))
      .then(again => {
        if (attachment.attemptController === own) attachment.attemptController = undefined
        if (again) this.#schedule(attachment)
      })
      .catch(error => acpLog.error(`The recovery of a run failed: ${messageOf(error)}`))
  }

  /** Returns whether to retry. Never rejects. */
  async #reconcile(attachment: RecoveryAttachment, own: AbortController): Promise<boolean> {
    const isWanted = () =>
      this.#isRecovering(attachment) && attachment.attemptController === own && !own.signal.aborted
    // No attempt is used up while the gateway is gone: the next "ready" status starts the recovery again.
    if (!(await this.#options.isGatewayAlive()) || !isWanted()) return false
    attachment.attempt++
    try {
      await this.#options.reloadSession(attachment, own.signal)
      if (attachment.attemptController === own) attachment.isReloaded = true
      if (!isWanted()) return false
      const { sessionKey, runId, recoveryReason: reason, attempt } = attachment
      const params = { sessionKey, runId, reason, attempt }
      const response = await this.#options.gateway.rpc("chat.recover", params, recoverTimeoutMs)
      return isWanted() && this.#handleResponse(attachment, isPlainObject(response) ? response : {})
    } catch (error) {
      if (!isWanted()) return false
      if (attachment.attempt < maxAttempts) return true
      this.#block(attachment, `recovery_failed: ${messageOf(error)}`)
      return false
    }
  }

  #handleResponse(attachment: RecoveryAttachment, { state, accepted }: Record<string, unknown>): boolean {
    const mayTryAgain = attachment.attempt < maxAttempts
    if (state === "unsafe") this.#block(attachment, "recovery_unsafe")
    else if (state === "already_terminal") this.#end(attachment, "already_terminal")
    else if (state === "not_found" || accepted === false) {
      if (mayTryAgain) return true
      this.#block(attachment, state === "not_found" ? "recovery_not_found" : "recovery_rejected")
    } else if (accepted === true || state === "recovering") this.#awaitRun(attachment)
    return false
  }

  #awaitRun(attachment: RecoveryAttachment): void {
    attachment.recoveryAccepted = true
    clearTimeout(attachment.acceptedRecoveryTimer)
    attachment.acceptedRecoveryTimer = setTimeout(() => {
      if (this.#isRecovering(attachment)) this.#end(attachment, "recovery_deadline_exceeded")
    }, this.#options.acceptedRecoveryTimeoutMs ?? 90_000)
    attachment.acceptedRecoveryTimer.unref()
  }

  #isRecovering(attachment: RecoveryAttachment): boolean {
    const isCurrent = this.#attachments.get(attachment.sessionKey) === attachment
    return isCurrent && attachment.state === "recovering" && !this.#disposed
  }

  #block(attachment: RecoveryAttachment, reason: string): void {
    abortRecovery(attachment)
    attachment.state = "blocked"
    this.#report(attachment, reason)
    this.#notifySettled(attachment)
  }

  #end(attachment: RecoveryAttachment, reason?: string): void {
    abortRecovery(attachment)
    attachment.state = "terminal"
    this.#report(attachment, reason)
    this.#notifySettled(attachment)
    if (this.#attachments.get(attachment.sessionKey) === attachment)
      this.#attachments.delete(attachment.sessionKey)
  }

  #report(attachment: RecoveryAttachment, reason?: string): void {
    attachment.statusReason = reason
    this.#options.emitRecovery(toEnvelope(attachment))
  }

  #notifySettled(attachment: RecoveryAttachment): void {
    if (attachment.settledNotified) return
    attachment.settledNotified = true
    const { sessionKey, generation, messageId } = attachment
    this.#options.onSettled({ sessionKey, generation, messageId })
  }
}

function abortRecovery(attachment: RecoveryAttachment): void {
  attachment.attemptController?.abort()
  clearTimeout(attachment.acceptedRecoveryTimer)
}
