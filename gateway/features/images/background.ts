import { randomUUID } from "node:crypto"
import { failureText } from "../../agent/failure-text.ts"
import { whenIdle } from "../../agent/queue.ts"
import { persistentRecords } from "../../core/files/persistent-records.ts"
import { log } from "../../core/log.ts"
import { onJoin } from "../../server/presence.ts"
import { isStopping } from "../../server/stop.ts"
import { readEntry } from "../../sessions/index-file.ts"
import { type Outcome, reportOutcome } from "./notice.ts"
import type { ImageRequest } from "./request-images.ts"

/** An image that was ordered in a chat, stored until the chat has been notified. */
type Task = { id: string; sessionKey: string; sessionId?: string; outcome?: Outcome }

const tasks = persistentRecords<Task>("pictures")
const retryDelayMs = 30_000

/** Starts to generate an image, and returns the id of its task immediately. */
export function beginImage(imageRequest: ImageRequest, sessionKey: string): string {
  const task: Task = { id: randomUUID(), sessionKey, sessionId: readEntry(sessionKey)?.sessionId }
  tasks.keep(task.id, task)
  // Imported on demand: each start loads this file, but few starts generate images.
  import("./generate-image.ts")
    .then(({ makeImage }) => makeImage(imageRequest, sessionKey))
    .then(
      path => finish(task, { path }),
      error => finish(task, { reason: failureText(error) }),
    )
    .catch(error => log.error(`Image ${task.id}: ${error.stack}`))
  return task.id
}

/** Delivers the finished images that the last process has left, and reports all others as failed. */
export function finishLeftoverTasks() {
  const left = tasks.all()
  // The page gets the events only when it is connected.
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
    log.error(`Image ${task.id} is kept in memory only: ${failureText(error)}`)
  }
  whenIdle(task.sessionKey, () => deliver(finished, outcome))
}

function deliver(task: Task, outcome: Outcome) {
  // If the gateway is stopping, the turn was only interrupted. The next start delivers the image.
  if (isStopping()) return
  try {
    // The user may have deleted the chat, and another one may have the same key now.
    const entry = readEntry(task.sessionKey)
    if (entry && entry.sessionId === task.sessionId) reportOutcome(task.id, task.sessionKey, outcome)
    tasks.drop(task.id)
  } catch (error) {
    log.error(`Image ${task.id} could not be delivered to its chat yet: ${failureText(error)}`)
    setTimeout(finish, retryDelayMs, task, outcome)
  }
}
