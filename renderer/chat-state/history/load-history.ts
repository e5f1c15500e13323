import { useSettingsStore } from "../../core/stores/settings.ts"
import { loadElsewhere } from "../history-loaders.ts"
import { getChat } from "../state.ts"
import { loadGatewayHistory } from "./load/gateway-history.ts"
import { loadMemory } from "./load/load-state.ts"

/** Whether this store has the messages of the open chat. Else the ACP page loads them itself. */
export const ownsMessages = (): boolean => useSettingsStore.getState().chatRuntime === "legacy"

export const loadHistory = (quiet = false): Promise<void> =>
  ownsMessages() ? loadGatewayHistory(quiet) : loadElsewhere(quiet)

/** For when there is certainly something new. What is shown stays until it is there. */
export function reloadHistory(): void {
  if (ownsMessages()) loadMemory.forced.add(getChat().currentSessionKey)
  loadHistory(true).catch(error => console.error("Failed to load a chat's history:", error))
}
