import { create } from "zustand"
import type { ChatState, RunState } from "./types.ts"

/** Every agent has a main session; this one is there before anything is known of the gateway. */
export const defaultSessionKey = "agent:main:main"

export const idleRunState: RunState = {
  sending: false,
  activeRunId: null,
  pendingFinal: false,
  lastUserMessageAt: null,
  streamingText: "",
  streamingMessage: null,
  streamingTools: [],
  pendingToolImages: [],
}

export const initialChatState: ChatState = {
  ...idleRunState,
  messages: [],
  loading: false,
  loadingMoreHistory: false,
  hasMoreHistory: false,
  error: null,
  runError: null,
  runtimeRuns: {},
  admissions: {},
  sessions: [],
  sessionsListed: false,
  currentSessionKey: defaultSessionKey,
  currentAgentId: "main",
  sessionLabels: {},
  sessionLastActivity: {},
  sessionUserActivity: {},
  thinkingLevel: null,
}

/** The sessions, and the one that is shown. Its actions join it in `store.ts`. */
export const chatStore = create<ChatState>()(() => initialChatState)
export const { getState: getChat, setState: setChat } = chatStore
