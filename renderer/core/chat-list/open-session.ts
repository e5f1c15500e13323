import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { goTo } from "../go-to.ts"

/** Opens a chat and focuses the composer. A chat that is already open is reloaded. */
export function openSession(key: string): void {
  const { currentSessionKey, loadHistory, switchSession } = useChatStore.getState()
  if (key === currentSessionKey)
    loadHistory().catch(error => console.warn("The chat could not be loaded:", error))
  else switchSession(key)
  goTo("/")
  focusComposer()
}
