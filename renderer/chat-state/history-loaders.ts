/** What the user has sent and nobody has answered. */
export interface UnansweredText {
  sessionKey: string
  text: string
  /** Milliseconds. */
  sentAt: number
  workspacePath?: string
}

/** What another part of the page does for the sessions that are listed here. */
export interface HistoryLoader {
  /** Loads the current session. `quiet` reloads without disturbing what is shown. */
  load?(quiet: boolean): unknown
  /** The sessions are deleted, and what was kept of them goes. */
  forget?(sessionKeys: readonly string[]): void
  /** Something is under way in the session, though it looks like one that nobody has used. */
  isInUse?(sessionKey: string): boolean
  /** The oldest first, with what an earlier page has left. */
  unanswered?(): Promise<readonly UnansweredText[]>
}

/** A page is in the list while it is shown, a store always. */
export const historyLoaders = new Set<HistoryLoader>()

export async function loadElsewhere(quiet: boolean): Promise<void> {
  await Promise.all([...historyLoaders].map(loader => loader.load?.(quiet)))
}

export function forgetSessionsElsewhere(sessionKeys: readonly string[]): void {
  for (const loader of historyLoaders) loader.forget?.(sessionKeys)
}

export const isInUseElsewhere = (sessionKey: string): boolean =>
  [...historyLoaders].some(loader => loader.isInUse?.(sessionKey))

export async function unansweredElsewhere(): Promise<UnansweredText[]> {
  const texts = await Promise.all([...historyLoaders].map(loader => loader.unanswered?.() ?? []))
  return texts.flat()
}
