import { changeTimeline } from "./draft.ts"
import { TimelineItems } from "./timeline-items.ts"
import type { AcpTimeline, AcpTimelineItem } from "./types.ts"

export function createEmptyAcpTimeline(sessionId: string, loadGeneration: number): AcpTimeline {
  return {
    sessionId,
    loadGeneration,
    itemOrder: [],
    itemsById: new TimelineItems(),
    metadata: {},
    openMessageSegments: new Map(),
    segmentCounts: new Map(),
  }
}

/** Adds or replaces an item. For single changes, as in tests: `changeTimeline` makes several in one batch. */
export function upsertTimelineItem(timeline: AcpTimeline, item: AcpTimelineItem): AcpTimeline {
  return changeTimeline(timeline, draft => draft.put(item))
}

/** Like `closeSegments` of a draft, for code without one. There is none so far. */
export function closeOpenSegments(timeline: AcpTimeline): AcpTimeline {
  return changeTimeline(timeline, draft => draft.closeSegments())
}
