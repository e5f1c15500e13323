import { useLocation } from "react-router"
import { useChatStore } from "../../chat-state/use-chat-store.ts"

/** Returns the session key of the chat that is on the screen, or null on other pages. */
export function useShownChat(): string | null {
  const currentSessionKey = useChatStore(chat => chat.currentSessionKey)
  return useLocation().pathname === "/" ? currentSessionKey : null
}
