/** A message of the user that has no reply yet. */
export interface UnansweredMessage {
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
  unanswered?(): Promise<readonly UnansweredMessage[]>
}

/**
 * A page is registered while it is shown, a store always. The functions below, named "Elsewhere", call the hooks of all
 * of them.
 */
export const sessionHooks = new Set<SessionHooks>()

export async function loadElsewhere(quiet: boolean): Promise<void> {
  await Promise.all([...sessionHooks].map(hooks => hooks.load?.(quiet)))
}

export function forgetSessionsElsewhere(sessionKeys: readonly string[]): void {
  for (const hooks of sessionHooks) hooks.forget?.(sessionKeys)
}

export const isInUseElsewhere = (sessionKey: string): boolean =>
  [...sessionHooks].some(hooks => hooks.isInUse?.(sessionKey))

export async function unansweredElsewhere(): Promise<UnansweredMessage[]> {
  const messages = await Promise.all([...sessionHooks].map(hooks => hooks.unanswered?.() ?? []))
  return messages.flat()
}
