import type { AcpTimelineItem, AcpToolCallItem } from "./types.ts"

export interface ToolCallGroup {
  kind: "tool-call-group"
  id: string
  /** At least two. */
  items: readonly AcpToolCallItem[]
}

/** The latest group by its first tool call. A group with the same calls stays the same object. */
const groups = new WeakMap<AcpToolCallItem, ToolCallGroup>()

export function groupConsecutiveToolCalls(
  items: readonly AcpTimelineItem[],
): (AcpTimelineItem | ToolCallGroup)[] {
  const result: (AcpTimelineItem | ToolCallGroup)[] = []
  let calls: AcpToolCallItem[] = []
  const closeGroup = () => {
    if (calls.length > 0) result.push(calls.length > 1 ? groupOf(calls) : calls[0]!)
    calls = []
  }
  for (const item of items) {
    if (item.kind === "tool-call" && !isFallbackCall(item)) {
      calls.push(item)
      continue
    }
    closeGroup()
    result.push(item)
  }
  closeGroup()
  return result
}

/**
 * Whether the call only shows that a fallback model takes over. It is never folded away, since it names the provider
 * that now gets the chat. The title comes from `notifyFallback` in the gateway.
 */
export const isFallbackCall = ({ title }: AcpToolCallItem) => title.startsWith("ask instead: ")

function groupOf(items: readonly AcpToolCallItem[]): ToolCallGroup {
  const first = items[0]!
  const known = groups.get(first)
  if (known?.items.length === items.length && known.items.every((item, index) => item === items[index])) {
    return known
  }
  const group: ToolCallGroup = { kind: "tool-call-group", id: `tool-group:${first.id}`, items }
  groups.set(first, group)
  return group
}

/** Whether a group of tool calls is folded by default. `turnStatus` comes from the turn's timing. */
export function shouldCollapseToolGroup(
  group: readonly AcpToolCallItem[],
  turnStatus: "running" | "complete" | undefined,
  turnItems: readonly AcpTimelineItem[],
): boolean {
  if (turnStatus) return turnStatus === "complete"
  if (group.length > 0 && group.every(item => item.historical)) return true
  if (group.some(({ status }) => status !== "completed" && status !== "failed")) return false
  const end = turnItems.findLastIndex(item => item.id === group.at(-1)?.id)
  const isAnswered = turnItems.some((item, index) => index > end && item.kind === "message-segment")
  return isAnswered || turnItems.every(item => item.kind === "tool-call")
}
