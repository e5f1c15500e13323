import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { CronResult } from "../../../common/cron-result.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { sendToPages } from "../page-events.ts"
import type { ChatEvent } from "./chat-event.ts"
import { createDuplicateFilter } from "./duplicate-filter.ts"
import { readChatMessage, readNotification } from "./read-chat-event.ts"
import { receivers as allReceivers, type ChatReceiver, type Receivers } from "./receivers.ts"
import { showTaskResult } from "./show-task-result.ts"
import { type CronOutcome, cronResultMessage } from "./task-result-text.ts"

interface RouterOptions {
  /** The gateway can't list the chats while it is still loading its subsystems. */
  isGatewayReady: () => boolean
  receivers?: Receivers
  now?: () => number
  notify?: (message: string, options: { id: string }) => void
  notifyPages?: (event: ChatEvent) => void
}

const maxSeenDeliveries = 200

/** Routes each event of the gateway to the store that is responsible. No handler ever throws. */
export function createGatewayRouter({
  isGatewayReady,
  receivers = allReceivers,
  now = Date.now,
  notify = showTaskResult,
  notifyPages = event => void sendToPages("gateway:chat-message", event),
}: RouterOptions) {
  const isNew = createDuplicateFilter(now)
  const seenDeliveries = new Set<string>()

  const withChat = (use: (chat: ChatReceiver) => unknown) => withStore(receivers.chat, use)

  const dispatchChatEvent = (event: ChatEvent | undefined) => {
    if (!event || !isNew(event)) return
    withChat(chat => chat.getState().handleChatEvent(event))
    notifyPages(event)
  }
  const reloadSessions = (chat: ChatReceiver) =>
    isGatewayReady() ? chat.getState().loadSessions() : Promise.resolve()

  return {
    /** To be called when the gateway has loaded all its subsystems. */
    gatewayReady: () =>
      withChat(chat => {
        const { refreshAdmissions, currentSessionKey, currentAgentId } = chat.getState()
        return refreshAdmissions(currentSessionKey, currentAgentId)
      }),

    notification: (notification: { method: string; params?: unknown }) => {
      const { chatEvent, activeSession } = readNotification(notification)
      dispatchChatEvent(chatEvent)
      if (activeSession) withChat(chat => markActivity(chat, activeSession, now()))
    },

    chatMessage: (payload: unknown) => dispatchChatEvent(readChatMessage(payload)),

    runtimeEvent: (event: RuntimeEvent) => {
      const { type, sessionKey, runId } = event
      withChat(chat => {
        if (sessionKey) markActivity(chat, sessionKey, typeof event.ts === "number" ? event.ts : now())
        // Read before the event is handled, since the handler may end the active run.
        const { currentSessionKey, sessions, activeRunId, loadHistory, handleRuntimeEvent } = chat.getState()
        handleRuntimeEvent(event)
        if (type !== "run.started" && type !== "run.ended") return

        const isCurrent = sessionKey === currentSessionKey
        const isListed = sessions.some(({ key }) => key === sessionKey)
        const work = [sessionKey && !(isCurrent && isListed) && reloadSessions(chat)]
        if (type === "run.ended") {
          if (isCurrent || (activeRunId && activeRunId === runId)) work.push(loadHistory(true))
          if (sessionKey && !isCurrent) {
            withStore(receivers.backgroundRuns, runs => runs.syncCachedSessionRunIdle(sessionKey))
          }
        }
        return Promise.all(work)
      })
    },

    cronResult: async (result: CronResult & Pick<CronOutcome, "resultText">) => {
      if (seenDeliveries.has(result.deliveryId)) return
      seenDeliveries.add(result.deliveryId)
      if (seenDeliveries.size > maxSeenDeliveries) {
        seenDeliveries.delete(seenDeliveries.values().next().value!)
      }
      const needsHistory =
        result.status === "completed" && result.historyState === "available" && !result.resultText?.trim()
      const outcome = needsHistory ? { ...result, ...(await readLastReply(receivers, result)) } : result
      // The id limits this to one toast for each task: while the window is in the background no toast expires, and
      // hundreds would freeze the page.
      notify(cronResultMessage(outcome), { id: `cron:${result.sessionKey}` })
      withChat(chat => {
        markActivity(chat, result.sessionKey, result.endedAt ?? now())
        const { currentSessionKey, loadHistory } = chat.getState()
        return result.sessionKey === currentSessionKey ? loadHistory(true) : reloadSessions(chat)
      })
    },

    admission: (admission: ChatAdmission) => withChat(chat => chat.getState().handleAdmission(admission)),
  }
}

/** Calls `use` with a store. Never rejects: a store that is missing or fails must not affect the others. */
async function withStore<T>(load: (() => Promise<T>) | undefined, use: (store: T) => unknown): Promise<void> {
  try {
    if (load) await use(await load())
  } catch (error) {
    console.debug("An event of the gateway could not be handled:", error)
  }
}

function markActivity(chat: ChatReceiver, sessionKey: string, time: number): void {
  const { sessionLastActivity } = chat.getState()
  if ((sessionLastActivity[sessionKey] ?? 0) >= time) return
  chat.setState({ sessionLastActivity: { ...sessionLastActivity, [sessionKey]: time } })
}

async function readLastReply(
  { cronHistory }: Receivers,
  { sessionKey, deliveryId }: CronResult,
): Promise<Pick<CronOutcome, "resultText" | "historyState">> {
  if (!cronHistory) return { historyState: "unavailable" }
  try {
    const { fetchCronSessionHistory, messageContentText } = await cronHistory()
    const messages = await fetchCronSessionHistory(sessionKey, 200)
    const replies = messages.filter(({ role }) => role === "assistant")
    return { resultText: replies.map(({ content }) => messageContentText(content).trim()).findLast(Boolean) }
  } catch (error) {
    const details = { sessionKey, deliveryId, error: String(error) }
    console.warn("[cron-result] Failed to load scheduled task history", details)
    return { historyState: "unavailable" }
  }
}
