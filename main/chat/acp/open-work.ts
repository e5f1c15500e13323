import type { RuntimeEvent } from "../../../common/runtime-event.ts"

const decided = new Set(["approved", "cancelled", "completed", "denied", "failed", "rejected", "unavailable"])

/** Records which tool calls, processes and approvals of a run have started but not ended. */
export function recordOpenWork(openWork: Set<string>, event: RuntimeEvent): void {
  const set = (id: string, isOpen: boolean) => void (isOpen ? openWork.add(id) : openWork.delete(id))
  if (event.type === "tool.started") set(`tool ${event.toolCallId}`, true)
  if (event.type === "tool.completed") set(`tool ${event.toolCallId}`, false)
  if (event.type === "tool.updated" && event.processSessionId && event.running !== undefined) {
    set(`process ${event.processSessionId}`, event.running)
  }
  if (event.type === "approval.updated" && event.status) {
    const id = event.itemId ?? event.toolCallId ?? "unknown"
    set(`approval ${id}`, !decided.has(event.status.toLowerCase()))
  }
}
