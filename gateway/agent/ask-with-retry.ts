import { ModelError } from "../models/model.ts"
import type { ActiveRun } from "./active-run.ts"
import { newRetryPolicy } from "./retry-policy.ts"
import { saveInterruptedReply } from "./run-end.ts"
import { waitWithNotice } from "./wait-with-notice.ts"

/** Calls a model, and retries transient errors with backoff. */
export async function askWithRetry<T>(
  run: ActiveRun,
  hasFallback: boolean,
  ask: () => Promise<T>,
): Promise<T> {
  const pauseAfter = newRetryPolicy()
  for (;;) {
    try {
      return await ask()
    } catch (error) {
      run.abortController.signal.throwIfAborted()
      if (!(error instanceof ModelError)) throw error
      // After waking up, a computer is often still offline when its due tasks start. These get the long retry period.
      const hasAnswered = Boolean(error.hasAnswered || run.wasDue)
      const pause = pauseAfter(error, { hasFallback, hasAnswered })
      if (pause === undefined) throw error
      saveInterruptedReply(run, { stopReason: "aborted" })
      await waitWithNotice(run, pause, error.message)
    }
  }
}
