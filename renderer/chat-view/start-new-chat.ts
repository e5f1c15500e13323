import { newSession } from "../chat-state/sessions/new-session.ts"
import { goTo } from "../core/go-to.ts"
import { focusComposer } from "./composer/composer-focus.ts"

/** Opens an empty chat, ready to type in. */
export function startNewChat(): void {
  newSession()
  goTo("/")
  focusComposer()
}
