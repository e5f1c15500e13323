import { fetchDispatcher, renewStaleConnections } from "../network/stale-connections.ts"
import { failOnErrorWithStatus200 } from "./error-with-status-200.ts"

type Dispatcher = { dispatch(options: object, handler: unknown): boolean }

/** The default timeout of `fetch` for the first byte, and between two chunks. */
const defaultTimeoutMs = 300_000

/**
 * Returns a `fetch` without its default timeouts if `timeoutMs` exceeds them: a large local model can need many minutes
 * for its first word. `onChunk` is called for each chunk, including keep-alive messages that aren't part of a reply.
 *
 * Looks up the global `fetch` at each call, since a script that the application has Node load may replace it.
 */
export function createModelFetch(timeoutMs: number, onChunk: () => void): typeof fetch {
  return async (input, init) => {
    renewStaleConnections()
    const options =
      timeoutMs < defaultTimeoutMs
        ? init
        : ({ ...init, dispatcher: dispatcherWithoutTimeouts } as RequestInit)
    const response = failOnErrorWithStatus200(await globalThis.fetch(input, options))
    onChunk()
    const { ok, status, headers, body } = response
    if (!ok || !body) return response
    const transform = (piece: Uint8Array, to: TransformStreamDefaultController<Uint8Array>) => {
      onChunk()
      to.enqueue(piece)
    }
    // Leaves out `statusText`, in which some servers send characters that `Response` rejects.
    return new Response(body.pipeThrough(new TransformStream({ transform })), { status, headers })
  }
}

const dispatcherWithoutTimeouts: Dispatcher = {
  dispatch(options, handler) {
    const globalDispatcher = (globalThis as Record<symbol, unknown>)[fetchDispatcher] as Dispatcher
    return globalDispatcher.dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler)
  },
}
