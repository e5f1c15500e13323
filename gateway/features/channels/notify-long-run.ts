import { type ActiveRun, activeRuns } from "../../agent/active-run.ts"
import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"
import { translations } from "./translations.ts"

const afterMs = 60_000

/** On a phone nothing else shows that an agent works, and how it can be stopped. Said once, and not while it waits. */
export function tellOfLongWork(run: ActiveRun, recipient: Recipient, message: Incoming) {
  const timer = setInterval(() => {
    if (!run.startedAt || Date.now() - run.startedAt < afterMs) return
    clearInterval(timer)
    // Names the owner's provider.
    const reason = run.isGuest ? undefined : run.admission.waitReason
    const text = [translations(message).isAtWork, reason].filter(Boolean).join("\n\n")
    deliver(recipient, text, message, () => activeRuns().includes(run)).catch(() => {})
  }, afterMs / 10)
  run.done.finally(() => clearInterval(timer))
}
