import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { reloadSession } from "./load-session.ts"
import { promptsOf } from "./prompt-outbox.ts"
import { isReplyGoing } from "./prompt-view.ts"
import { getSession, sessionStore } from "./session-store.ts"

/**
 * Keys of chats that were written to from elsewhere: by a messenger, a task, or the other chat page. The agent reports
 * this only when the session is loaded again.
 */
const outdated = new Set<string>()

const isAcpPageSelected = () => useSettingsStore.getState().chatRuntime === "acp"

function reloadIfStale(): void {
  const { activeSessionKey: key, loading } = getSession()
  if (!key || !outdated.has(key) || !isAcpPageSelected() || useChatStore.getState().currentSessionKey !== key)
    return
  // This is called again when the prompt has been answered.
  if (
    loading ||
    promptsOf(key).some(prompt => prompt.awaitsResponse || prompt.stage === "waiting" || isReplyGoing(prompt))
  )
    return
  outdated.delete(key)
  reloadSession().catch(error => console.error("A chat could not be brought up to date:", error))
}

sessionStore.subscribe(reloadIfStale)

useChatStore.subscribe(({ runtimeRuns }, { runtimeRuns: before }) => {
  if (runtimeRuns === before) return
  for (const run of Object.values(runtimeRuns)) {
    const { sessionKey, origin = "acp" } = run
    // The origin is known once the run has ended.
    if (sessionKey && origin !== "acp" && !before[run.runId]?.origin) outdated.add(sessionKey)
  }
  reloadIfStale()
})

useSettingsStore.subscribe(({ chatRuntime }, before) => {
  if (chatRuntime !== "acp" || before.chatRuntime === "acp") return
  const { currentSessionKey: key, sessions } = useChatStore.getState()
  // A reply that began on the other page may still be running.
  if (!sessions.find(session => session.key === key)?.createdLocally) outdated.add(key)
  reloadIfStale()
})
