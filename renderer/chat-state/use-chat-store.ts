import type { StoreApi, UseBoundStore } from "zustand"
import { chatStore, setChat } from "./chat-store.ts"
import { loadMoreHistory } from "./history/load/older-messages.ts"
import { loadHistory } from "./history/load-history.ts"
import { handleAdmission, refreshAdmissions } from "./runs/handle-admission.ts"
import {
  acknowledgeAcpSessionCreated,
  removeChannelSession,
  renameSession,
  setSessionModel,
  upsertChannelSession,
} from "./sessions/change-session.ts"
import { deleteSession, deleteSessions } from "./sessions/delete-sessions.ts"
import { loadSessions } from "./sessions/load-sessions.ts"
import { newSession } from "./sessions/new-session.ts"
import { cleanupEmptySession, selectAcpSession, switchSession } from "./sessions/switch-session.ts"
import { abortRun } from "./turn/abort-run.ts"
import { handleChatEvent } from "./turn/events/handle-chat-event.ts"
import { handleRuntimeEvent } from "./turn/events/handle-runtime-event.ts"
import { endStaleTurn } from "./turn/missed-end.ts"
import { pollTurns } from "./turn/poll-turn.ts"
import { continueRun, sendMessage } from "./turn/send/send-message.ts"
import type {
  ChatEventActions,
  ChatHistoryActions,
  ChatSessionActions,
  ChatStore,
  ChatTurnActions,
} from "./types.ts"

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
  removeChannelSession,
  cleanupEmptySession,
}

const historyActions: ChatHistoryActions = {
  loadHistory,
  loadMoreHistory,
  refresh: async () => {
    await loadSessions(true)
    await loadHistory()
  },
}

const turnActions: ChatTurnActions = {
  sendMessage,
  continueRun,
  abortRun,
  endStaleTurn,
  clearError: () => setChat({ error: null, runError: null }),
}

const eventActions: ChatEventActions = {
  handleChatEvent,
  handleRuntimeEvent,
  handleAdmission,
  refreshAdmissions,
}

/**
 * The chats, and the open one. Each group of actions joins the state here.
 *
 * What happens to a message from the legacy chat page: `turn/send/` shows it immediately, and sends it to the gateway.
 * The events of its reply arrive in `turn/events/`, and change the turn by the functions in `turn/transitions.ts`.
 * Meanwhile and at the end, `history/load/` requests the chat's latest messages, and `history/merge/` merges them with
 * what is shown. `legacy-chat/conversation/` makes rows of the result, and `legacy-chat/page/` renders them.
 */
export const useChatStore = chatStore as unknown as UseBoundStore<StoreApi<ChatStore>>
useChatStore.setState({ ...sessionActions, ...historyActions, ...turnActions, ...eventActions })
pollTurns()
