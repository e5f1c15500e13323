import { type ActiveRun, activeRuns } from "../../agent/active-run.ts"
import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"
import { translations } from "./translations.ts"

const afterMs = 60_000

/**
 * Tells the sender once that the agent is still working, and how to stop it: on a phone, nothing else shows that. Not
 * sent while the run is queued.
 */
export function notifyLongRun(run: ActiveRun, recipient: Recipient, message: Incoming) {
  const timer = setInterval(() => {
    if (!run.startedAt || Date.now() - run.startedAt < afterMs) return
    clearInterval(timer)
    // The reason names the owner's provider, so guests don't get it.
    const reason = run.isGuest ? undefined : run.admission.waitReason
    const text = [translations(message).isAtWork, reason].filter(Boolean).join("\n\n")
    deliver(recipient, text, message, () => activeRuns().includes(run)).catch(() => {})
  }, afterMs / 10)
  run.done.finally(() => clearInterval(timer))
}
