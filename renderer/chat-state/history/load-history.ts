import { useSettingsStore } from "../../core/stores/settings.ts"
import { loadElsewhere } from "../session-hooks.ts"
import { getChat } from "../state.ts"
import { loadGatewayHistory } from "./load/gateway-history.ts"
import { loadMemory } from "./load/load-state.ts"

/** Whether this store holds the open chat's messages. Otherwise, the ACP page loads them itself. */
export const ownsMessages = (): boolean => useSettingsStore.getState().chatRuntime === "legacy"

export const loadHistory = (quiet = false): Promise<void> =>
  ownsMessages() ? loadGatewayHistory(quiet) : loadElsewhere(quiet)

/** To be called when there are certainly new messages. The shown ones stay until the response arrives. */
export function reloadHistory(): void {
  if (ownsMessages()) loadMemory.forced.add(getChat().currentSessionKey)
  loadHistory(true).catch(error => console.error("Failed to load a chat's history:", error))
}
