import type { AcpTimeline, AcpTimelineItem, AcpTimelineMetadata } from "./types.ts"

/** Collects changes to a timeline. Each of its collections is copied once, on its first change (copy-on-write). */
export class TimelineDraft {
  readonly #base: AcpTimeline
  #order?: string[]
  #items?: Map<string, AcpTimelineItem | undefined>
  #open?: Map<string, string>
  #counts?: Map<string, number>
  #metadata?: AcpTimelineMetadata

  constructor(base: AcpTimeline) {
    this.#base = base
  }

  get sessionId(): string {
    return this.#base.sessionId
  }

  get order(): readonly string[] {
    return this.#order ?? this.#base.itemOrder
  }

  item(id: string | undefined): AcpTimelineItem | undefined {
    if (id === undefined) return undefined
    return this.#items?.has(id) ? this.#items.get(id) : this.#base.itemsById.get(id)
  }

  /** The number of items without the queued prompt, which always stays last. */
  get length(): number {
    const last = this.item(this.order.at(-1))
    return this.order.length - (last?.kind === "message-segment" && last.queued ? 1 : 0)
  }

  get lastItem(): AcpTimelineItem | undefined {
    return this.item(this.order[this.length - 1])
  }

  /** Replaces the item with the same id, or inserts a new one at `position`, by default at the end. */
  put(item: AcpTimelineItem, position?: number): void {
    const known = this.item(item.id)
    if (known === item) return
    if (!known) this.#ownOrder().splice(position ?? this.length, 0, item.id)
    this.#items ??= new Map()
    this.#items.set(item.id, item)
  }

  remove(id: string): void {
    if (!this.item(id)) return
    this.#order = this.order.filter(other => other !== id)
    this.#items ??= new Map()
    this.#items.set(id, undefined)
  }

  openSegment(messageId: string): string | undefined {
    return (this.#open ?? this.#base.openMessageSegments).get(messageId)
  }

  /** `undefined` closes the message's segment. */
  setOpenSegment(messageId: string, itemId: string | undefined): void {
    if (this.openSegment(messageId) === itemId) return
    this.#open ??= new Map(this.#base.openMessageSegments)
    if (itemId === undefined) this.#open.delete(messageId)
    else this.#open.set(messageId, itemId)
  }

  /** Makes the next text start a new segment, below the item that interrupts it. */
  closeSegments(): void {
    if ((this.#open ?? this.#base.openMessageSegments).size > 0) this.#open = new Map()
  }

  segmentCount(messageId: string): number {
    return (this.#counts ?? this.#base.segmentCounts).get(messageId) ?? 0
  }

  setSegmentCount(messageId: string, count: number): void {
    if (this.segmentCount(messageId) === count) return
    this.#counts ??= new Map(this.#base.segmentCounts)
    if (count === 0) this.#counts.delete(messageId)
    else this.#counts.set(messageId, count)
  }

  setMetadata(metadata: AcpTimelineMetadata): void {
    this.#metadata = { ...(this.#metadata ?? this.#base.metadata), ...metadata }
  }

  finish(): AcpTimeline {
    if (!(this.#order || this.#items || this.#open || this.#counts || this.#metadata)) return this.#base
    return {
      ...this.#base,
      itemOrder: this.order,
      itemsById: this.#items ? this.#base.itemsById.with(this.#items) : this.#base.itemsById,
      openMessageSegments: this.#open ?? this.#base.openMessageSegments,
      segmentCounts: this.#counts ?? this.#base.segmentCounts,
      metadata: this.#metadata ?? this.#base.metadata,
    }
  }

  #ownOrder(): string[] {
    this.#order ??= [...this.#base.itemOrder]
    return this.#order
  }
}

/** Returns the changed timeline, or the same object if nothing changed. */
export function changeTimeline(timeline: AcpTimeline, change: (draft: TimelineDraft) => void): AcpTimeline {
  const draft = new TimelineDraft(timeline)
  change(draft)
  return draft.finish()
}
