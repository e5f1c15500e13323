import type { AcpPermissionRequestEnvelope } from "../../../common/acp-events.ts"
import { changeTimeline } from "../timeline/draft.ts"
import type { AcpPermissionItem, AcpTimeline } from "../timeline/types.ts"

export const permissionItemId = (requestId: string) => `permission:${requestId}`

export function addPermissionItem(
  timeline: AcpTimeline,
  envelope: AcpPermissionRequestEnvelope,
): AcpTimeline {
  const { requestId, request } = envelope
  const { toolCallId, title } = request.toolCall ?? {}
  return changeTimeline(timeline, draft => {
    draft.closeSegments()
    // A question that is repeated after a process died replaces the cancelled one.
    for (const id of timeline.itemOrder) {
      const item = draft.item(id)
      const isWithdrawn = item?.kind === "permission" && item.status === "cancelled"
      if (isWithdrawn && toolCallId && item.toolCallId === toolCallId) draft.remove(id)
    }
    draft.put({
      kind: "permission",
      id: permissionItemId(requestId),
      requestId,
      ...(toolCallId && { toolCallId }),
      title: title ?? toolCallId ?? "Permission request",
      options: (request.options ?? []).map(({ optionId, name, kind }) => ({ optionId, name, kind })),
      status: "pending",
    })
  })
}

export function openPermission(timeline: AcpTimeline, requestId: string): AcpPermissionItem | undefined {
  const item = timeline.itemsById.get(permissionItemId(requestId))
  return item?.kind === "permission" && item.status === "pending" ? item : undefined
}

/** Does nothing if the question is no longer open. */
export function changeOpenPermission(
  timeline: AcpTimeline,
  requestId: string,
  change: Partial<AcpPermissionItem>,
): AcpTimeline {
  const item = openPermission(timeline, requestId)
  return item ? changeTimeline(timeline, draft => draft.put({ ...item, ...change })) : timeline
}

/** Marks all open questions as cancelled. To be called when nobody waits for the answers any more. */
export function cancelOpenPermissions(timeline: AcpTimeline): AcpTimeline {
  return changeTimeline(timeline, draft => {
    for (const id of timeline.itemOrder) {
      const item = timeline.itemsById.get(id)
      if (item?.kind !== "permission" || item.status !== "pending") continue
      draft.put({ ...item, status: "cancelled", answering: false })
    }
  })
}
