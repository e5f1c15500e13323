import { create } from "zustand"
import { createEmptyAcpTimeline } from "../timeline/timeline.ts"
import type { AcpSessionState, SessionPlace } from "./types.ts"

const initialSession: AcpSessionState = {
  activeSessionKey: null,
  workspaceRoot: null,
  cwd: null,
  withoutFolder: false,
  generation: 0,
  loading: false,
  sending: false,
  recovering: false,
  recovery: null,
  pendingImageGenerationTaskIds: [],
  cancelling: false,
  error: null,
  timeline: createEmptyAcpTimeline("", 0),
  turnTimingsByUserMessageId: {},
  promptDeliveries: {},
}

/** The shown session. `useAcpSessionStore` is the same object, with its actions, and explains this folder. */
export const sessionStore = create<AcpSessionState>()(() => initialSession)
export const { getState: getSession, setState: setSession } = sessionStore

/** Returns a session without messages. It keeps the generation of the previous one until the host has loaded it. */
export function emptySession(place: SessionPlace): AcpSessionState {
  const { sessionKey, workspaceRoot, cwd, withoutFolder = false } = place
  const { generation } = getSession()
  return {
    ...initialSession,
    activeSessionKey: sessionKey,
    workspaceRoot,
    cwd,
    withoutFolder,
    generation,
    timeline: createEmptyAcpTimeline(sessionKey, generation),
  }
}

/** Whether this generation of the session is shown and loaded. */
export function isShownAndLoaded(sessionKey: string, generation: number): boolean {
  const session = getSession()
  return !session.loading && session.activeSessionKey === sessionKey && session.generation === generation
}
