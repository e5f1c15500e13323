/*
 * Gives each partition name one session, whose current filter decides on every file request. Later
 * calls with the same name share that object, and so its filter.
 */
import type { FileRequest, SessionClass, Session as SessionShape } from "../types.ts"
import { defaultSession } from "./default-session.ts"

class Session implements SessionShape {
  #filter: (request: FileRequest) => boolean = () => false

  setFileFilter(filter: (request: FileRequest) => boolean): void {
    this.#filter = filter
  }

  allows(request: FileRequest): boolean {
    // A filter that throws refuses the request, and the error doesn't reach the caller.
    try {
      return this.#filter(request)
    } catch (error) {
      console.error("The filter for an untrusted page's files failed:", error)
      return false
    }
  }
}

export type { Session }

const partitions = new Map<string, Session>()

function fromPartition(name: string): Session {
  const known = partitions.get(name)
  if (known) return known
  const session = new Session()
  partitions.set(name, session)
  return session
}

export const session = { defaultSession, fromPartition } satisfies SessionClass
