import { focusComposer } from "../chat-view/composer/focus.ts"
import { goTo } from "../core/go-to.ts"
import { newSession } from "./sessions/new-session.ts"

/** Opens an empty chat, ready to type in. */
export function startNewChat(): void {
  newSession()
  goTo("/")
  focusComposer()
}
