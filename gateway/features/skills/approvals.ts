import { randomUUID } from "node:crypto"
import { releaseSlot } from "../../agent/run-queue.ts"
import { broadcast } from "../../server/connection.ts"
import { type Params, textParam } from "../../server/methods.ts"
import type { ToolContext } from "../../tools/tool.ts"

const approvalTimeoutMs = 10 * 60_000
const repeatIntervalMs = 15_000
const allowedDecisions = ["allow-once", "deny"]

type Approval = { expiresAtMs: number; decide: (decision: string) => void }

const pendingApprovals = new Map<string, Approval>()

/**
 * Requests approval from the application, which decides automatically or asks the user. Returns false if it is denied,
 * or if nobody decides within ten minutes. Throws if the run is aborted.
 */
export async function requestApproval(title: string, context: ToolContext): Promise<boolean> {
  const { run, callId, signal, showApproval } = context
  signal.throwIfAborted()
  const { sessionKey } = run
  const id = randomUUID()
  const expiresAtMs = Date.now() + approvalTimeoutMs
  const { promise, resolve: decide } = Promise.withResolvers<string>()
  const request = { toolName: "skill_workshop", title, sessionKey, toolCallId: callId, allowedDecisions }
  const ask = () => {
    if (Date.now() >= expiresAtMs) return decide("deny")
    broadcast("plugin.approval.requested", { id, expiresAtMs, request })
    showApproval("pending")
  }
  const deny = () => decide("deny")
  signal.addEventListener("abort", deny, { once: true })
  pendingApprovals.set(id, { expiresAtMs, decide })
  // Repeats the request: an application that has lost its connection no longer knows it.
  const reminder = setInterval(ask, repeatIntervalMs)
  const reacquireSlot = releaseSlot(sessionKey)
  try {
    ask()
    const isAllowed = (await promise) === "allow-once"
    signal.throwIfAborted()
    showApproval(isAllowed ? "approved" : "denied")
    return isAllowed
  } finally {
    reacquireSlot()
    clearInterval(reminder)
    pendingApprovals.delete(id)
    signal.removeEventListener("abort", deny)
  }
}

/** Takes the application's decision on a request of `requestApproval`. */
export function resolveApproval(params: Params) {
  const [id, decision] = [textParam(params, "id"), textParam(params, "decision")]
  const approval = pendingApprovals.get(id)
  if (!approval || approval.expiresAtMs <= Date.now()) {
    throw new Error(`The approval ${id} is unknown or no longer open`)
  }
  if (!allowedDecisions.includes(decision)) {
    throw new Error(`invalid params: "decision" must be one of ${allowedDecisions.join(", ")}`)
  }
  pendingApprovals.delete(id)
  approval.decide(decision)
}
