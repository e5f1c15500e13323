import { useLocation } from "react-router"
import { useChatStore } from "../../chat-state/store.ts"

/** The session key of the chat that the user has before him; null on other pages. */
export function useShownChat(): string | null {
  const currentSessionKey = useChatStore(chat => chat.currentSessionKey)
  return useLocation().pathname === "/" ? currentSessionKey : null
}
