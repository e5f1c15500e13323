import { clockTime } from "../cron/clock.ts"
import { appendLines } from "./append-lines.ts"
import { takeInNotes } from "./light.ts"
import { readKnown } from "./lines.ts"
import { memoryFile } from "./places.ts"
import { editSignals, readSignals, weightOf } from "./signals.ts"

const enough = 3

/** The deep dream: what came up again and again is kept for good, in MEMORY.md. */
export async function keepForGood(workspace: string) {
  await takeInNotes(workspace)
  const ready = readSignals(workspace).signals.filter(
    signal => !signal.promotedAt && weightOf(signal) >= enough,
  )
  if (!ready.length) return
  const known = readKnown(workspace)
  const missing = ready.filter(({ key }) => !known.has(key))
  if (missing.length)
    appendLines(
      memoryFile(workspace),
      missing.map(({ text }) => text),
    )
  const kept = new Set(ready.map(({ key }) => key))
  editSignals(workspace, ({ signals }) => {
    for (const signal of signals) if (kept.has(signal.key)) signal.promotedAt = clockTime()
  })
}
