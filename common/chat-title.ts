export interface TitledChat {
  sessionId?: string
  label?: string
  derivedTitle?: string
  displayName?: string
}

/** Whether the gateway has generated a title from the session's id and date, such as "1a2b3c4d (2026-01-31)". */
export function isAutomaticTitle({ sessionId }: TitledChat, title: string): boolean {
  const id = /^([\da-f]{8}) \(\d{4}-\d{2}-\d{2}\)$/i.exec(title.trim())?.[1]
  return id !== undefined && (sessionId?.trim().toLowerCase().startsWith(id.toLowerCase()) ?? false)
}

/**
 * Returns the title of a chat, for all places that show one, or its key if it has none. `given` is a title that the
 * page has stored itself.
 */
export function chatTitle(key: string, chat: TitledChat = {}, given?: string): string {
  const titles = [given, chat.label, chat.derivedTitle, chat.displayName]
  return titles.find(title => title?.trim() && !isAutomaticTitle(chat, title))?.trim() ?? key
}
