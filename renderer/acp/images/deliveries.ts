import type { AcpTimeline } from "../timeline/types.ts"
import type { ImageGenerationEvidence } from "./evidence/evidence.ts"

interface Caption {
  text: string
  priority: number
}

interface Delivery {
  /** Who is bringing the pictures into the chat. */
  owner?: string
  /** The item that shows all of them. */
  shownIn?: string
  caption?: Caption
}

/** What is known of each set of pictures, by its evidence key. */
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

/** A chat that was loaded again begins without its pictures. */
export function isDelivered(timeline: AcpTimeline, key: string): boolean {
  const shownIn = deliveries.get(key)?.shownIn
  return shownIn !== undefined && timeline.itemsById.get(shownIn) !== undefined
}

/** Answers the new owner. A named one takes the pictures over from whoever has them. */
export function reserve(timeline: AcpTimeline, key: string, owner?: string): string | undefined {
  if (isDelivered(timeline, key)) return undefined
  if (!owner && deliveries.get(key)?.owner) return undefined
  const newOwner = owner ?? `${unnamed}${++counter}`
  change(key, { owner: newOwner })
  return newOwner
}

/** By somebody who won't give up on them. */
export const areOnTheirWay = (key: string) => Boolean(deliveries.get(key)?.owner?.startsWith(unnamed))

export const isOwner = (key: string, owner: string) => deliveries.get(key)?.owner === owner

export function release(key: string, owner: string): void {
  if (isOwner(key, owner)) change(key, { owner: undefined })
}

export const noteDelivered = (key: string, shownIn: string) => change(key, { owner: undefined, shownIn })

export const captionOf = (key: string): Caption | undefined => deliveries.get(key)?.caption

/** The better a source knows the delivery, the more its words count. */
const priorities: Partial<Record<ImageGenerationEvidence["source"], number>> = {
  "acp-session-update": 3,
  "transcript-history": 1,
}

export function noteCaption(key: string, { source, caption: text }: ImageGenerationEvidence): void {
  keepCaption(key, { text, priority: priorities[source] ?? 2 })
}

/** False when there is a better one, or one as good. */
export function keepCaption(key: string, caption: Caption): boolean {
  if ((captionOf(key)?.priority ?? 0) >= caption.priority) return false
  change(key, { caption })
  return true
}
