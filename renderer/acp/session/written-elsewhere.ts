import { useChatStore } from "../../chat-state/store.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { promptsOf } from "./kept-prompts.ts"
import { reloadSession } from "./load.ts"
import { isReplyGoing } from "./prompt-view.ts"
import { getSession, sessionStore } from "./state.ts"

/**
 * Chats in which somebody wrote past this page: a messenger, a task, or the user on the other chat page. The agent
 * tells nothing of it before the session is loaded again.
 */
const outdated = new Set<string>()

const isShown = () => useSettingsStore.getState().chatRuntime === "acp"

function bringUpToDate(): void {
  const { activeSessionKey: key, loading } = getSession()
  if (!key || !outdated.has(key) || !isShown() || useChatStore.getState().currentSessionKey !== key) return
  // Once the prompt has its answer, this is called again.
  if (
    loading ||
    promptsOf(key).some(prompt => prompt.isOpen || prompt.stage === "waiting" || isReplyGoing(prompt))
  )
    return
  outdated.delete(key)
  reloadSession().catch(error => console.error("A chat could not be brought up to date:", error))
}

sessionStore.subscribe(bringUpToDate)

useChatStore.subscribe(({ runtimeRuns }, { runtimeRuns: before }) => {
  if (runtimeRuns === before) return
  for (const run of Object.values(runtimeRuns)) {
    const { sessionKey, origin = "acp" } = run
    // The origin is told when the run has ended.
    if (sessionKey && origin !== "acp" && !before[run.runId]?.origin) outdated.add(sessionKey)
  }
  bringUpToDate()
})

useSettingsStore.subscribe(({ chatRuntime }, before) => {
  if (chatRuntime !== "acp" || before.chatRuntime === "acp") return
  const { currentSessionKey: key, sessions } = useChatStore.getState()
  // A reply that began on the other page may still run.
  if (!sessions.find(session => session.key === key)?.createdLocally) outdated.add(key)
  bringUpToDate()
})
