/** A message of the user that has no reply yet. */
export interface UnansweredText {
  sessionKey: string
  text: string
  /** Milliseconds. */
  sentAt: number
  workspacePath?: string
}

/** How other parts of the page take part in loading, listing and deleting sessions. */
export interface SessionHooks {
  /** Loads the current session. `quiet` reloads without disturbing what is shown. */
  load?(quiet: boolean): unknown
  /** Deletes what is stored about sessions that were deleted. */
  forget?(sessionKeys: readonly string[]): void
  /** Whether something is in progress in a session that otherwise looks unused. */
  isInUse?(sessionKey: string): boolean
  /** Returns the unanswered messages, oldest first, including those from before the page was reloaded. */
  unanswered?(): Promise<readonly UnansweredText[]>
}

/** A page is registered while it is shown, a store always. */
export const sessionHooks = new Set<SessionHooks>()

export async function loadElsewhere(quiet: boolean): Promise<void> {
  await Promise.all([...sessionHooks].map(loader => loader.load?.(quiet)))
}

export function forgetSessionsElsewhere(sessionKeys: readonly string[]): void {
  for (const loader of sessionHooks) loader.forget?.(sessionKeys)
}

export const isInUseElsewhere = (sessionKey: string): boolean =>
  [...sessionHooks].some(loader => loader.isInUse?.(sessionKey))

export async function unansweredElsewhere(): Promise<UnansweredText[]> {
  const texts = await Promise.all([...sessionHooks].map(loader => loader.unanswered?.() ?? []))
  return texts.flat()
}
