import { ModelError } from "../models/model.ts"
import type { ActiveRun } from "./active-run.ts"
import { newPatience } from "./patience.ts"
import { keepCutReply } from "./run-end.ts"
import { waitShown } from "./wait-shown.ts"

/** Asks a model for something, and once more after a pause for as long as that can help. */
export async function askPatiently<T>(run: ActiveRun, hasSpare: boolean, ask: () => Promise<T>): Promise<T> {
  const pauseAfter = newPatience()
  for (;;) {
    try {
      return await ask()
    } catch (error) {
      run.stop.signal.throwIfAborted()
      if (!(error instanceof ModelError)) throw error
      // On waking, a computer is often online only after the time of its tasks.
      const hasAnswered = Boolean(error.hasAnswered || run.wasDue)
      const pause = pauseAfter(error, { hasSpare, hasAnswered })
      if (pause === undefined) throw error
      keepCutReply(run, { stopReason: "aborted" })
      await waitShown(run, pause, error.message)
    }
  }
}
