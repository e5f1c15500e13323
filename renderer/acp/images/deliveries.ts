import type { AcpTimeline } from "../timeline/types.ts"
import type { ImageGenerationEvidence } from "./evidence/evidence.ts"

interface Caption {
  text: string
  priority: number
}

interface Delivery {
  /** The id of the attempt that is adding the images to the chat (a lock). */
  owner?: string
  /** The id of the item that shows all of the images. */
  shownIn?: string
  caption?: Caption
}

/** The state of each delivery of images, by evidence key. */
const deliveries = new Map<string, Delivery>()
const unnamed = "projection:"
let counter = 0

export function forgetDeliveries(sessionKey: string): void {
  for (const key of deliveries.keys()) {
    if (key.startsWith(`${sessionKey}:image-generation:`)) deliveries.delete(key)
  }
}

const change = (key: string, changes: Delivery) =>
  void deliveries.set(key, { ...deliveries.get(key), ...changes })

/** Whether the timeline contains the images. After a reload of the chat, it doesn't at first. */
export function isDelivered(timeline: AcpTimeline, key: string): boolean {
  const shownIn = deliveries.get(key)?.shownIn
  return shownIn !== undefined && timeline.itemsById.get(shownIn) !== undefined
}

/**
 * Locks the delivery for an attempt, and returns the attempt's id. Returns undefined if the images are shown already,
 * or being added. A named owner takes the lock over from any other.
 */
export function lockDelivery(timeline: AcpTimeline, key: string, owner?: string): string | undefined {
  if (isDelivered(timeline, key)) return undefined
  if (!owner && deliveries.get(key)?.owner) return undefined
  const newOwner = owner ?? `${unnamed}${++counter}`
  change(key, { owner: newOwner })
  return newOwner
}

/**
 * Whether an unnamed attempt is adding the images. Unlike a named one, it is repeated if the user leaves the chat
 * meanwhile.
 */
export const isDeliveryPending = (key: string) => Boolean(deliveries.get(key)?.owner?.startsWith(unnamed))

export const ownsDelivery = (key: string, owner: string) => deliveries.get(key)?.owner === owner

export function unlockDelivery(key: string, owner: string): void {
  if (ownsDelivery(key, owner)) change(key, { owner: undefined })
}

export const noteDelivered = (key: string, shownIn: string) => change(key, { owner: undefined, shownIn })

export const captionOf = (key: string): Caption | undefined => deliveries.get(key)?.caption

/** The source that knows most about a delivery has the best caption. */
const priorities: Partial<Record<ImageGenerationEvidence["source"], number>> = {
  "acp-session-update": 3,
  "transcript-history": 1,
}

export function noteCaption(key: string, { source, caption: text }: ImageGenerationEvidence): void {
  setCaptionIfBetter(key, { text, priority: priorities[source] ?? 2 })
}

/** Returns false if there is a caption with this priority or a higher one. */
export function setCaptionIfBetter(key: string, caption: Caption): boolean {
  if ((captionOf(key)?.priority ?? 0) >= caption.priority) return false
  change(key, { caption })
  return true
}
