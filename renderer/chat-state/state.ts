import { create } from "zustand"
import { initialHistory } from "./history/slice.ts"
import { initialRuns } from "./runs/slice.ts"
import { initialSessions } from "./sessions/slice.ts"
import { initialTurn } from "./turn/slice.ts"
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
