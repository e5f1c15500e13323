import { ModelError } from "../models/model.ts"
import type { ActiveRun } from "./active-run.ts"
import { newPatience } from "./patience.ts"
import { keepCutReply } from "./run-end.ts"
import { waitShown } from "./wait-shown.ts"

/** Calls a model, and retries transient errors with backoff. */
export async function askPatiently<T>(run: ActiveRun, hasSpare: boolean, ask: () => Promise<T>): Promise<T> {
  const pauseAfter = newPatience()
  for (;;) {
    try {
      return await ask()
    } catch (error) {
      run.stop.signal.throwIfAborted()
      if (!(error instanceof ModelError)) throw error
      // After waking up, a computer is often still offline when its due tasks start. These get the long retry period.
      const hasAnswered = Boolean(error.hasAnswered || run.wasDue)
      const pause = pauseAfter(error, { hasSpare, hasAnswered })
      if (pause === undefined) throw error
      keepCutReply(run, { stopReason: "aborted" })
      await waitShown(run, pause, error.message)
    }
  }
}
