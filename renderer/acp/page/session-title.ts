import { isAutomaticTitle } from "../../chat-state/sessions/title-text.ts"
import type { ChatSessionSummary } from "../../chat-state/types.ts"

export function sessionTitle(
  session: ChatSessionSummary | undefined,
  key: string,
  label: string | undefined,
): string {
  if (!session) return key
  const titles = [label, session.label, session.derivedTitle, session.displayName]
  return titles.find(title => title?.trim() && !isAutomaticTitle(session, title))?.trim() ?? key
}
