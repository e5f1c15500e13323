import type { StoreApi, UseBoundStore } from "zustand"
import { cancelPrompt } from "./cancel.ts"
import { loadSession, prepareLocalSession } from "./load-session.ts"
import { respondPermission } from "./permissions.ts"
import { dismissPrompt, retryPrompt, sendPrompt } from "./prompts.ts"
import { applyRecoveryEnvelope, continueRun } from "./recovery.ts"
import { sessionStore, setSession } from "./session-store.ts"
import type { AcpSessionActions, AcpSessionStore } from "./types.ts"
import { applyPermissionRequest, applyUpdates } from "./updates.ts"
// Imported for their side effects: both register themselves, to follow every chat from its first load on.
import "../images/index.ts"
import "./external-changes.ts"

const actions: AcpSessionActions = {
  prepareLocalSession,
  loadSession,
  sendPrompt,
  retryPrompt,
  dismissPrompt,
  continueRun,
  cancel: cancelPrompt,
  respondPermission,
  applyRecoveryEnvelope,
  applyUpdateEnvelope: envelope => applyUpdates([envelope]),
  applyPermissionRequest,
  clearError: () => setSession({ error: null }),
}

/**
 * The shown chat with its actions, which are added here to avoid an import cycle.
 *
 * `session-store.ts` holds the shown session, `background-sessions.ts` others with work in progress, and
 * `prompt-outbox.ts` every prompt until it is answered. `load-session.ts` switches between sessions. `prompts.ts`
 * decides when a prompt is sent, `deliver-prompt.ts` sends it, and `runs.ts` tracks its reply. The host's events arrive
 * in order through `events.ts`.
 */
export const useAcpSessionStore = sessionStore as unknown as UseBoundStore<StoreApi<AcpSessionStore>>
useAcpSessionStore.setState(actions)
