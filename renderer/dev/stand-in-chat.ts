import { create } from "zustand"
import type { ChatSessionSummary, ChatStore } from "../chat-state/types.ts"
import { goTo } from "../core/go-to.ts"

/** Until the chat store is there: chats in memory, enough to draw the history list. */

type Fields =
  | "sessions"
  | "currentSessionKey"
  | "currentAgentId"
  | "sessionLabels"
  | "sessionLastActivity"
  | "sessionUserActivity"
  | "activeRunId"
  | "loadSessions"
  | "loadHistory"
  | "switchSession"
  | "newSession"
  | "renameSession"
  | "deleteSession"
  | "deleteSessions"

const hour = 3_600_000
const folders = ["~/.brantlix/workspace", "/home/anna/site-redesign", "/home/anna/notes", "/home/anna/gone"]
const titles = [
  "Move the pricing table to CSS grid",
  "Why is the build slow on Mondays",
  "Release notes for 2.4",
  "把价格表改成网格布局并检查窄屏下的显示",
  "Plan a week in Lisbon",
  "word ".repeat(40),
]
const sessions: ChatSessionSummary[] = Array.from(
  { length: Number(new URLSearchParams(location.search).get("chats") ?? 40) },
  (_, i) => ({
    key:
      i === 0
        ? "agent:main:main"
        : `agent:${i % 5 ? "main" : "reviewer"}:session-${Date.now() - i * 9 * hour}`,
    displayName: titles[i % titles.length],
    updatedAt: Date.now() - i * 9 * hour,
    workspacePath: folders[i % 4],
  }),
)
const without = <T>(map: Record<string, T>, keys: string[]) =>
  Object.fromEntries(Object.entries(map).filter(([key]) => !keys.includes(key)))

export const useChatStore = create<Pick<ChatStore, Fields>>()((set, get) => ({
  sessions,
  currentSessionKey: "agent:main:main",
  currentAgentId: "main",
  sessionLabels: {},
  sessionLastActivity: {},
  sessionUserActivity: {},
  activeRunId: null,
  loadSessions: async () => {},
  loadHistory: async () => {},
  switchSession: key => set({ currentSessionKey: key }),
  newSession: () => {
    const key = `agent:main:session-${Date.now()}`
    set({ currentSessionKey: key, sessions: [...get().sessions, { key, createdLocally: true }] })
  },
  renameSession: async (key, label) => set({ sessionLabels: { ...get().sessionLabels, [key]: label } }),
  deleteSession: async key => {
    await get().deleteSessions([key])
    return {}
  },
  deleteSessions: async keys => {
    const left = get().sessions.filter(({ key }) => !keys.includes(key))
    set({ sessions: left, sessionLabels: without(get().sessionLabels, keys) })
    if (keys.includes(get().currentSessionKey)) set({ currentSessionKey: left[0]?.key ?? "agent:main:main" })
    return { deletedKeys: keys, failedKeys: [] }
  },
}))

export function startNewChat(): void {
  useChatStore.getState().newSession()
  goTo("/")
}
