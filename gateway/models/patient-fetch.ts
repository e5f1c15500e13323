import { leaveDeadConnections } from "../config/fresh-connections.ts"
import { throwErrorInPlace } from "./error-in-place.ts"

type Dispatcher = { dispatch(options: object, handler: unknown): boolean }

/** How long `fetch` waits for the first byte and between two pieces, unless told otherwise. */
const usualLimit = 300_000

/**
 * For an endpoint that may be silent for longer than `fetch` allows: a large local model can need many minutes
 * before its first word. The global `fetch` is looked up at each call, since the application may replace it.
 * `onPiece` hears also of what is no part of a reply: services say so that they are still at work.
 */
export function patientFetch(silence: number, onPiece: () => void): typeof fetch {
  return async (input, init) => {
    leaveDeadConnections()
    const patient = silence < usualLimit ? init : ({ ...init, dispatcher: withoutLimits } as RequestInit)
    const answer = throwErrorInPlace(await globalThis.fetch(input, patient))
    onPiece()
    const { ok, status, headers, body } = answer
    if (!ok || !body) return answer
    const transform = (piece: Uint8Array, to: TransformStreamDefaultController<Uint8Array>) => {
      onPiece()
      to.enqueue(piece)
    }
    // Without the status in words: some servers have it in letters that are refused here.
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
