import { randomUUID } from "node:crypto"
import { failureText } from "../../agent/failures.ts"
import { betweenTurns } from "../../agent/queue.ts"
import { persistentRecords } from "../../core/files/persistent-records.ts"
import { log } from "../../core/log.ts"
import { onJoin } from "../../server/presence.ts"
import { isStopping } from "../../server/stop.ts"
import { readEntry } from "../../sessions/index-file.ts"
import type { Wish } from "./ask-service.ts"
import { type Outcome, tellOutcome } from "./notice.ts"

/** A picture that a chat waits for, from its order until the chat has been told. */
type Task = { id: string; sessionKey: string; sessionId?: string; outcome?: Outcome }

const tasks = persistentRecords<Task>("pictures")
const tryAgainAfter = 30_000

/** Answers the id of the task at once. */
export function beginPicture(wish: Wish, sessionKey: string): string {
  const task: Task = { id: randomUUID(), sessionKey, sessionId: readEntry(sessionKey)?.sessionId }
  tasks.keep(task.id, task)
  // Each start loads this file, and few starts make pictures.
  import("./generate-image.ts")
    .then(({ makePicture }) => makePicture(wish, sessionKey))
    .then(
      path => finish(task, { path }),
      error => finish(task, { reason: failureText(error) }),
    )
    .catch(error => log.error(`Picture ${task.id}: ${error.stack}`))
  return task.id
}

/** Those that the last process left: ready ones are handed over, and for the others nobody has to wait. */
export function goOnWithPictures() {
  const left = tasks.all()
  // The page hears of them only when it is there.
  onJoin(() => {
    for (const task of left.splice(0)) finish(task, task.outcome ?? { reason: interrupted })
  })
}

const interrupted = "the program ended in the meantime. Ask for it again."

function finish(task: Task, outcome: Outcome) {
  const finished = { ...task, outcome }
  try {
    tasks.keep(task.id, finished)
  } catch (error) {
    log.error(`Picture ${task.id} is kept in memory only: ${failureText(error)}`)
  }
  betweenTurns(task.sessionKey, () => handOver(finished, outcome))
}

function handOver(task: Task, outcome: Outcome) {
  // A turn that ends with the program isn't over: the next start hands it over.
  if (isStopping()) return
  try {
    // Somebody may have deleted the chat, and begun another one under its key.
    const entry = readEntry(task.sessionKey)
    if (entry && entry.sessionId === task.sessionId) tellOutcome(task.id, task.sessionKey, outcome)
    tasks.drop(task.id)
  } catch (error) {
    log.error(`Picture ${task.id} waits for its place in the chat: ${failureText(error)}`)
    setTimeout(finish, tryAgainAfter, task, outcome)
  }
}
