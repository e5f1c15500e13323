import { fetchDispatcher, renewStaleConnections } from "../network/stale-connections.ts"
import { failOnErrorWithStatus200 } from "./error-with-status-200.ts"
import { ModelError } from "./model.ts"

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
    const answer = await globalThis.fetch(input, options)
    if (answer.redirected && !answer.ok) refuseOtherServer(String(input), answer)
    const response = failOnErrorWithStatus200(answer)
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

/** The end of the URLs of requests, which isn't part of the base URL. */
const requestPath = /\/(chat\/completions|(v1\/)?messages|responses)\/?$/

/**
 * Throws if the error is from another server than the one in the settings. `fetch` sends no `Authorization` there, so the
 * key would look wrong. The page translates this message.
 */
function refuseOtherServer(address: string, { url, body }: Response): void {
  const { origin, pathname } = new URL(url)
  if (origin === new URL(address).origin) return
  body?.cancel().catch(() => {})
  const baseUrl = origin + pathname.replace(requestPath, "")
  throw new ModelError("other", `The server redirects to ${baseUrl}. Use that in the base URL.`)
}

const dispatcherWithoutTimeouts: Dispatcher = {
  dispatch(options, handler) {
    const globalDispatcher = (globalThis as Record<symbol, unknown>)[fetchDispatcher] as Dispatcher
    return globalDispatcher.dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler)
  },
}
