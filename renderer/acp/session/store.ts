import type { StoreApi, UseBoundStore } from "zustand"
import { cancelPrompt } from "./cancel.ts"
import { loadSession, prepareLocalSession } from "./load.ts"
import { respondPermission } from "./permissions.ts"
import { retryPrompt, sendPrompt } from "./prompts.ts"
import { applyRecoveryEnvelope, continueRun } from "./recovery.ts"
import { sessionStore, setSession } from "./state.ts"
import type { AcpSessionActions, AcpSessionStore } from "./types.ts"
import { applyPermissionRequest, applyUpdates } from "./updates.ts"
// Follows every chat from its first load on.
import "../images/index.ts"
import "./written-elsewhere.ts"

const actions: AcpSessionActions = {
  prepareLocalSession,
  loadSession,
  sendPrompt,
  retryPrompt,
  continueRun,
  cancel: cancelPrompt,
  respondPermission,
  applyRecoveryEnvelope,
  applyUpdateEnvelope: envelope => applyUpdates([envelope]),
  applyPermissionRequest,
  clearError: () => setSession({ error: null }),
}

/**
 * The chat that is shown, and what can be done with it. The actions work on the state, so they join it here.
 *
 * `state.ts` holds what is shown, `background.ts` the sessions behind it, and `kept-prompts.ts` every prompt until it is
 * answered. `load.ts` goes from one session to another. `prompts.ts` says when a prompt goes out, `deliver-prompt.ts`
 * sees it through, and `runs.ts` tells how its reply fares. What the host tells by itself comes through `events.ts`, in
 * its order.
 */
export const useAcpSessionStore = sessionStore as unknown as UseBoundStore<StoreApi<AcpSessionStore>>
useAcpSessionStore.setState(actions)
