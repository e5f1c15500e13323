import { ModelError } from "../models/model.ts"
import type { ActiveRun } from "./active-run.ts"
import { pauseBeforeRetry } from "./pause-before-retry.ts"
import { newRetryPolicy } from "./retry-policy.ts"
import { saveInterruptedReply } from "./run-end.ts"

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
      const hasResponded = Boolean(error.hasResponded || run.wasDue)
      const pause = pauseAfter(error, { hasFallback, hasResponded })
      if (pause === undefined) throw error
      saveInterruptedReply(run, { stopReason: "aborted" })
      await pauseBeforeRetry(run, pause, error.message)
    }
  }
}
