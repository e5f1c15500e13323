import type { HostEvent } from "./event-queue.ts"

export const visit = {
  /** Counts the sessions that were shown: an answer to an older visit changes nothing. */
  number: 0,
  /** What came for the session while it was being loaded. */
  heldEvents: [] as HostEvent[],
  /** Settles when the host has answered the latest load, and has got what was written for its chat meanwhile. */
  arrival: Promise.resolve() as Promise<unknown>,
}
