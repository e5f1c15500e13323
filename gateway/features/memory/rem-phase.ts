import { acquireSlot } from "../../agent/run-queue.ts"
import { log } from "../../core/log.ts"
import { ask } from "../../models/ask.ts"
import { modelsFor } from "../../models/choose-models.ts"
import { offlineModel } from "../../models/offline.ts"
import { truncateMiddle } from "../../tools/truncate-middle.ts"
import { addEntries, listOf } from "./diary.ts"
import { backfilledDays, editDiary } from "./diary-file.ts"
import { updateSignals } from "./light-phase.ts"
import { editSignals, notInDiary, readSignals, type Signal } from "./signals.ts"

const maxNotesLength = 30_000
const timeoutMs = 10 * 60_000

const instructions =
  "You are the agent of one person, and at night you write your diary. From the notes that you made, write what " +
  "happened and what connects it, in two to four plain sentences, in the language of the notes. Invent nothing. " +
  "Answer with the entry alone, without a date or a heading."

/** The REM dream: writes the diary, if there is anything new. */
export async function writeDiary(agentId: string, workspace: string, stop: AbortSignal) {
  await updateSignals(workspace)
  const listed = backfilledDays(workspace)
  const news = notInDiary(readSignals(workspace))
    .filter(({ day }) => !listed.has(day))
    .sort((one, other) => one.day.localeCompare(other.day) || one.number - other.number)
  if (!news.length) return
  const text = (await compose(agentId, news, stop)) || listOf(news)
  editDiary(workspace, diary => addEntries(diary, [{ day: news.at(-1)!.day, text }]))
  const told = new Set(news.map(({ key }) => key))
  editSignals(workspace, ({ signals }) => {
    for (const signal of signals) if (told.has(signal.key)) signal.isDreamt = true
  })
}

/**
 * Has a model write the entry. Returns undefined if none does: the diary then gets the notes themselves, which is
 * better than a lost night.
 */
async function compose(agentId: string, news: Signal[], stop: AbortSignal): Promise<string | undefined> {
  const sessionKey = `agent:${agentId}:dreams`
  const releaseSlot = await acquireSlot({ sessionKey, origin: "task" }, stop, () => {})
  const signal = AbortSignal.any([stop, AbortSignal.timeout(timeoutMs)])
  const notes = news.map(({ day, text }) => `${day}: ${text}`).join("\n")
  try {
    for (const model of modelsFor(sessionKey)) {
      if (model === offlineModel) break
      const text = await ask(model, instructions, truncateMiddle(notes, maxNotesLength), signal).catch(
        error => {
          log.info(`${model.provider}/${model.id} wrote no diary: ${error.message}`)
        },
      )
      if (text) return text
    }
  } catch (error) {
    log.info(`No model writes the diary: ${(error as Error).message}`)
  } finally {
    releaseSlot()
  }
  stop.throwIfAborted()
  return undefined
}
