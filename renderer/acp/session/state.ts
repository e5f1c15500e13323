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

/** The session that is shown. Its actions join it in `store.ts`. */
export const sessionStore = create<AcpSessionState>()(() => initialSession)
export const { getState: getSession, setState: setSession } = sessionStore

/** A session of which nothing is known yet. */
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

/** Whether what belongs to this load of the session changes what is shown. */
export function isShown(sessionKey: string, generation: number): boolean {
  const session = getSession()
  return !session.loading && session.activeSessionKey === sessionKey && session.generation === generation
}
