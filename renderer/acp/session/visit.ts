import type { HostEvent } from "./event-queue.ts"

export const visit = {
  /** Changes each time a session is shown. Responses to requests from before are outdated. */
  id: 0,
  /** Events that arrived while the session was loading. */
  heldEvents: [] as HostEvent[],
  /**
   * Settles when the host has opened the session of the latest load, and its history is read. If the user has left that
   * session, its waiting prompt is on its way by then.
   */
  hostLoad: Promise.resolve() as Promise<unknown>,
}
