import { create } from "zustand"
import { initialHistory } from "./history/history-fields.ts"
import { initialRuns } from "./runs/run-fields.ts"
import { initialSessions } from "./sessions/session-fields.ts"
import { initialTurn } from "./turn/turn-fields.ts"
import type { ChatState } from "./types.ts"

export const initialChatState: ChatState = {
  ...initialHistory,
  ...initialTurn,
  ...initialRuns,
  ...initialSessions,
}

/** All sessions, and the state of the open one. `useChatStore` adds the actions. */
export const chatStore = create<ChatState>()(() => initialChatState)
export const { getState: getChat, setState: setChat } = chatStore
