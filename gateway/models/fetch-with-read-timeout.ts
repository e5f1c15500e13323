import { renewStaleConnections } from "../network/stale-connections.ts"
import { throwErrorWithStatus200 } from "./error-with-status-200.ts"

type Dispatcher = { dispatch(options: object, handler: unknown): boolean }

/** Milliseconds. The default timeout of `fetch` for the first byte, and between two chunks. */
const usualLimit = 300_000

/**
 * Returns a `fetch` without its default timeouts if `silence` exceeds them: a large local model can need many minutes
 * for its first word. `onPiece` is called for each chunk, including keep-alive messages that aren't part of a reply.
 *
 * Looks up the global `fetch` at each call, since the application may replace it.
 */
export function fetchWithReadTimeout(silence: number, onPiece: () => void): typeof fetch {
  return async (input, init) => {
    renewStaleConnections()
    const patient = silence < usualLimit ? init : ({ ...init, dispatcher: withoutLimits } as RequestInit)
    const answer = throwErrorWithStatus200(await globalThis.fetch(input, patient))
    onPiece()
    const { ok, status, headers, body } = answer
    if (!ok || !body) return answer
    const transform = (piece: Uint8Array, to: TransformStreamDefaultController<Uint8Array>) => {
      onPiece()
      to.enqueue(piece)
    }
    // Leaves out `statusText`, in which some servers send characters that `Response` rejects.
    return new Response(body.pipeThrough(new TransformStream({ transform })), { status, headers })
  }
}

const withoutLimits: Dispatcher = {
  dispatch(options, handler) {
    const usual = (globalThis as Record<symbol, unknown>)[
      Symbol.for("undici.globalDispatcher.2")
    ] as Dispatcher
    return usual.dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler)
  },
}
