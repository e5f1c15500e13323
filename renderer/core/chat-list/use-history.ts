import { useEffect, useMemo, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useSettingsStore } from "../stores/settings.ts"
import { reuseUnchanged } from "../structural-sharing.ts"
import { sessionWorkspacePath } from "../workspace.ts"
import { buildHistory, type HistoryBlock } from "./history.ts"

const minuteMs = 60_000
const throttleMs = 2000
const pageLoadTime = Date.now()

/**
 * Returns the content of the history list. Blocks and rows that didn't change stay the same objects. While a chat is
 * being renamed, the rows keep their places: one that moves to another heading would lose what was typed.
 */
export function useHistory(renamingKey: string | null): HistoryBlock[] {
  const isRenaming = renamingKey !== null
  const defaultLabel = useTranslation("chat").t("workspace.defaultLabel")
  const chatWorkspacePath = useSettingsStore(settings => settings.chatWorkspacePath)
  const sessions = useSessionsWhileRenaming(renamingKey)
  const sessionLabels = useChatStore(chat => chat.sessionLabels)
  const sessionUserActivity = useChatStore(chat => chat.sessionUserActivity)
  const sessionLastActivity = useThrottledActivity(isRenaming)
  const now = useCurrentTime(isRenaming)

  const previous = useRef<HistoryBlock[]>([])
  return useMemo(() => {
    const blocks = buildHistory({
      sessions,
      sessionLabels,
      sessionLastActivity,
      sessionUserActivity,
      chatWorkspacePath,
      defaultLabel,
      now,
    })
    previous.current = reuseUnchanged(previous.current, blocks)
    return previous.current
  }, [
    sessions,
    sessionLabels,
    sessionLastActivity,
    sessionUserActivity,
    chatWorkspacePath,
    defaultLabel,
    now,
  ])
}

/** Returns the sessions. The renamed one keeps its workspace, even if the gateway reports another in the meantime. */
function useSessionsWhileRenaming(renamingKey: string | null) {
  const sessions = useChatStore(chat => chat.sessions)
  const workspacePath = useMemo(() => {
    const session = renamingKey && findSession(useChatStore.getState().sessions, renamingKey)
    return session && sessionWorkspacePath(session, useSettingsStore.getState().chatWorkspacePath)
  }, [renamingKey])
  return useMemo(
    () =>
      workspacePath
        ? sessions.map(session => (session.key === renamingKey ? { ...session, workspacePath } : session))
        : sessions,
    [sessions, renamingKey, workspacePath],
  )
}

/** Returns the times of the last activity, throttled, since they change with every streamed event. */
function useThrottledActivity(isPaused: boolean) {
  const [times, setTimes] = useState(() => useChatStore.getState().sessionLastActivity)
  useEffect(() => {
    if (isPaused) return
    let timer: number | undefined
    const follow = () => {
      timer = undefined
      setTimes(useChatStore.getState().sessionLastActivity)
    }
    follow()
    const unsubscribe = useChatStore.subscribe((chat, before) => {
      if (chat.sessionLastActivity !== before.sessionLastActivity)
        timer ??= window.setTimeout(follow, throttleMs)
    })
    return () => {
      unsubscribe()
      clearTimeout(timer)
    }
  }, [isPaused])
  return times
}

function useCurrentTime(isPaused: boolean): number {
  const [now, setNow] = useState(pageLoadTime)
  useEffect(() => {
    if (isPaused) return
    const follow = () => setNow(Date.now())
    follow()
    const timer = setInterval(follow, minuteMs)
    return () => clearInterval(timer)
  }, [isPaused])
  return now
}
