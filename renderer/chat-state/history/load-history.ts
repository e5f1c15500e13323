import { useSettingsStore } from "../../core/stores/settings.ts"
import { getChat } from "../chat-store.ts"
import { loadElsewhere } from "../session-hooks.ts"
import { loadGatewayHistory } from "./load/gateway-history.ts"
import { loadMemory } from "./load/load-state.ts"

/** Whether this store holds the open chat's messages, as for the Legacy chat. The ACP page loads them itself. */
export const ownsMessages = (): boolean => useSettingsStore.getState().chatRuntime === "legacy"

/** Loads the open chat's messages, wherever the selected chat page holds them. */
export const loadHistory = (quiet = false): Promise<void> =>
  ownsMessages() ? loadGatewayHistory(quiet) : loadElsewhere(quiet)

/**
 * Loads the open chat's messages again, even if a load has just ended. The shown messages stay until the response
 * arrives. To be called when there are certainly new ones.
 */
export function reloadHistory(): void {
  if (ownsMessages()) loadMemory.forced.add(getChat().currentSessionKey)
  loadHistory(true).catch(error => console.error("Failed to load a chat's history:", error))
}
