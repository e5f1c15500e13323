import type { StoreApi, UseBoundStore } from "zustand"
import { loadHistory } from "./history-loaders.ts"
import {
  acknowledgeAcpSessionCreated,
  renameSession,
  setSessionModel,
  upsertChannelSession,
} from "./sessions/change-session.ts"
import { deleteSession, deleteSessions } from "./sessions/delete-sessions.ts"
import { loadSessions } from "./sessions/load-sessions.ts"
import { newSession } from "./sessions/new-session.ts"
import { cleanupEmptySession, selectAcpSession, switchSession } from "./sessions/switch.ts"
import { chatStore, setChat } from "./state.ts"
import type { ChatSessionActions, ChatStore } from "./types.ts"

const sessionActions: ChatSessionActions = {
  loadSessions,
  switchSession,
  selectAcpSession,
  deleteSession,
  deleteSessions,
  newSession,
  acknowledgeAcpSessionCreated,
  renameSession,
  setSessionModel,
  upsertChannelSession,
  cleanupEmptySession,
  loadHistory,
  refresh: async () => {
    await loadSessions(true)
    await loadHistory()
  },
  clearError: () => setChat({ error: null, runError: null }),
}

/** The chats, and the one that is shown. Each group of actions joins the state here. */
export const useChatStore = chatStore as unknown as UseBoundStore<StoreApi<ChatStore>>
useChatStore.setState(sessionActions)
