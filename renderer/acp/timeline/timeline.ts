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

export function upsertTimelineItem(timeline: AcpTimeline, item: AcpTimelineItem): AcpTimeline {
  return changeTimeline(timeline, draft => draft.put(item))
}

export function closeOpenSegments(timeline: AcpTimeline): AcpTimeline {
  return changeTimeline(timeline, draft => draft.closeSegments())
}
