import { hostApi } from "../../core/host/host-api.ts"
import type { AcpPermissionItem } from "../timeline/types.ts"
import { changeTimelineOf } from "./background-sessions.ts"
import { callChatHost } from "./call-host.ts"
import { changeOpenPermission, openPermission } from "./permission-items.ts"
import { getSession, setSession } from "./session-store.ts"

/** The option id for closing the question without a choice. */
export const permissionCancelled = "__cancelled__"

/** Sends the user's answer. The question stays open until the agent has accepted it. */
export async function respondPermission(requestId: string, optionId: string): Promise<void> {
  const { activeSessionKey: sessionKey, generation, timeline } = getSession()
  const item = openPermission(timeline, requestId)
  if (!sessionKey || !item || item.answering) return
  setSession({ timeline: changeOpenPermission(timeline, requestId, { answering: true }) })

  const isCancelled = optionId === permissionCancelled
  const outcome = isCancelled
    ? ({ outcome: "cancelled" } as const)
    : ({ outcome: "selected", optionId } as const)
  const ask = () => hostApi.chat.respondAcpPermission({ sessionKey, requestId, outcome })
  const response = await callChatHost(ask, "ACP permission failed")

  const change: Partial<AcpPermissionItem> = { answering: false }
  if (response.success) {
    change.status = outcome.outcome
    if (!isCancelled) change.selectedOptionId = optionId
  }
  let isOpen = false
  const shownWhere = changeTimelineOf({ sessionKey, generation }, current => {
    isOpen = openPermission(current, requestId) !== undefined
    return changeOpenPermission(current, requestId, change)
  })
  // If the run has withdrawn the question, the error doesn't matter.
  if (shownWhere === "shown") setSession({ error: response.success || !isOpen ? null : response.error })
}
