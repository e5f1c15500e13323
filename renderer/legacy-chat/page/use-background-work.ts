/*
 * Ties state to side effects: values selected from the stores each drive an effect of their own,
 * so a change in one doesn't restart the others.
 */
import { useEffect } from "react"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { loadChildTranscripts } from "../conversation/child-runs.ts"
import { cacheSteps } from "../conversation/step-cache.ts"
import { imageClock, useConversation } from "../conversation/use-conversation.ts"

const imageCheckMs = 5000

/**
 * Does the page's background work for its chat: loads transcripts of delegated tasks, caches steps, ends stale turns,
 * and watches for overdue images.
 */
export function useBackgroundWork(sessionKey: string): void {
  const messages = useChatStore(chat => chat.messages)
  useEffect(() => {
    // Lets the loader ask whether its messages are still the latest. The cleanup sets this to
    // false when the messages change or the page goes away.
    let isCurrent = true
    loadChildTranscripts(messages, () => isCurrent).catch(console.warn)
    return () => {
      isCurrent = false
    }
  }, [messages])

  const turns = useConversation(chat => chat.turns)
  // React takes the result of `cacheSteps` as the cleanup, so it must return nothing or a
  // function.
  useEffect(() => cacheSteps(sessionKey, turns), [sessionKey, turns])

  const isStale = useConversation(chat => chat.isStale)
  useEffect(() => {
    if (isStale) useChatStore.getState().endStaleTurn(sessionKey)
  }, [isStale, sessionKey])

  const isImagePending = useConversation(chat => chat.isImagePending)
  useEffect(() => {
    if (!isImagePending) return
    // Passing time alone changes no store, so the clock is set every 5000 ms, but only while an
    // image is pending.
    const timer = setInterval(() => imageClock.setState({ now: Date.now() }), imageCheckMs)
    return () => clearInterval(timer)
  }, [isImagePending])
}
