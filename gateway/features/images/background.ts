import { randomUUID } from "node:crypto"
import { errorTextForApplication } from "../../agent/error-text-for-application.ts"
import { whenIdle } from "../../agent/run-queue.ts"
import { persistentRecords } from "../../core/files/persistent-records.ts"
import { log } from "../../core/log.ts"
import { onJoin } from "../../server/presence.ts"
import { isStopping } from "../../server/stop.ts"
import { readEntry } from "../../sessions/index-file.ts"
import { type Outcome, reportOutcome } from "./report-outcome.ts"
import type { ImageRequest } from "./request-images.ts"

/** An image that was ordered in a chat, stored until the chat has been notified. */
type ImageOrder = { id: string; sessionKey: string; sessionId?: string; outcome?: Outcome }

const orders = persistentRecords<ImageOrder>("pictures")
const retryDelayMs = 30_000

/** Starts to generate an image, and returns the id of its order immediately. */
export function startImage(imageRequest: ImageRequest, sessionKey: string): string {
  const order: ImageOrder = { id: randomUUID(), sessionKey, sessionId: readEntry(sessionKey)?.sessionId }
  orders.keep(order.id, order)
  // Imported on demand: each start loads this file, but few starts generate images.
  import("./generate-image.ts")
    .then(({ generateAndSaveImage }) => generateAndSaveImage(imageRequest, sessionKey))
    .then(
      path => finish(order, { path }),
      error => finish(order, { reason: errorTextForApplication(error) }),
    )
    .catch(error => log.error(`Image ${order.id}: ${error.stack}`))
  return order.id
}

/** Delivers the images that were finished when the gateway last ended, and reports all other orders as failed. */
export function finishLeftoverOrders() {
  const left = orders.all()
  // The page gets the events only when it is connected.
  onJoin(() => {
    for (const order of left.splice(0)) finish(order, order.outcome ?? { reason: interruptedReason })
  })
}

const interruptedReason = "the program ended in the meantime. Ask for it again."

/** Stores the outcome of an order, and delivers it as soon as no run is active in the chat. */
function finish(order: ImageOrder, outcome: Outcome) {
  const finished = { ...order, outcome }
  try {
    orders.keep(order.id, finished)
  } catch (error) {
    log.error(`Image ${order.id} is kept in memory only: ${errorTextForApplication(error)}`)
  }
  whenIdle(order.sessionKey, () => deliver(finished, outcome))
}

function deliver(order: ImageOrder, outcome: Outcome) {
  // If the gateway is stopping, the chat's run was only interrupted. The next start delivers the image.
  if (isStopping()) return
  try {
    // The user may have deleted the chat, and another one may have the same key now.
    const entry = readEntry(order.sessionKey)
    if (entry && entry.sessionId === order.sessionId) reportOutcome(order.id, order.sessionKey, outcome)
    orders.drop(order.id)
  } catch (error) {
    log.error(`Image ${order.id} could not be delivered to its chat yet: ${errorTextForApplication(error)}`)
    setTimeout(finish, retryDelayMs, order, outcome)
  }
}
