import { useChatStore } from "../../chat-state/store.ts"
import { focusComposer } from "../../chat-view/composer/focus.ts"
import { goTo } from "../go-to.ts"

/** Shows a chat, ready to type in; the one that is open already is loaded anew. */
export function openSession(key: string): void {
  const { currentSessionKey, loadHistory, switchSession } = useChatStore.getState()
  if (key === currentSessionKey)
    loadHistory().catch(error => console.warn("The chat could not be loaded:", error))
  else switchSession(key)
  goTo("/")
  focusComposer()
}
