import { once } from "node:events"
import type { IncomingMessage, ServerResponse } from "node:http"
import { PassThrough } from "node:stream"
import { type Dispatcher, request as send } from "undici"
import type { ProxyRoute } from "../common/model-proxy-messages.ts"
import { classifyUpstreamFailure, timeoutFailure } from "../common/upstream-failure.ts"
import { onWaking } from "../gateway/network/watch-sleep.ts"
import { findUpstream } from "./find-upstream.ts"
import { passedHeaders } from "./passed-headers.ts"

interface Exchange {
  routes: ReadonlyMap<string, ProxyRoute>
  agent: Dispatcher
  request: IncomingMessage
  response: ServerResponse
}

/** Streams the request to the provider, and its response back. Never rejects: an error becomes the response. */
export async function forwardRequest({ routes, agent, request, response }: Exchange): Promise<void> {
  const upstream = findUpstream(routes, request.url)
  if (!upstream) {
    sendJson(response, 404, { code: "route_not_found", message: "Model proxy route was not found" })
    return
  }
  const { route, url } = upstream
  // The gateway only knows the URL of this proxy, and has to name the provider's.
  const { origin = "unknown", pathname = "" } = URL.parse(route.upstreamBaseUrl) ?? {}
  const sender = { "x-upstream-base-url": origin + pathname }
  const startedAt = performance.now()
  const end = new AbortController()
  let hasTimedOut = false
  const giveUp = () => {
    hasTimedOut = true
    end.abort()
  }
  const readTimer = setTimeout(giveUp, route.timeoutMs)
  const endWatch = onWaking(route.upstreamBaseUrl, giveUp)
  response.once("close", () => end.abort())
  // On a slow connection, an image takes minutes to send, so each chunk restarts the read timeout.
  request.on("data", () => readTimer.refresh())

  try {
    const method = request.method ?? "GET"
    const { statusCode, headers, body } = await send(url, {
      dispatcher: agent,
      method: method as Dispatcher.HttpMethod,
      headers: passedHeaders(request.headersDistinct),
      // A failed request destroys the stream that it was given: `request` itself would take the response's connection
      // with it.
      body: method === "GET" || method === "HEAD" ? null : request.pipe(new PassThrough()),
      signal: end.signal,
    })
    readTimer.refresh()
    response.sendDate = false
    response.writeHead(statusCode, { ...passedHeaders(headers), ...sender })
    response.flushHeaders()
    for await (const piece of body) {
      readTimer.refresh()
      if (!response.write(piece)) await once(response, "drain", { signal: end.signal })
    }
    response.end()
  } catch (error) {
    // The gateway has closed the connection.
    if (response.destroyed && !hasTimedOut) return
    const { failure, errorCode } = hasTimedOut
      ? { failure: timeoutFailure, errorCode: undefined }
      : classifyUpstreamFailure(error)
    const { category, status, code, message } = failure
    const elapsedMs = Math.round(performance.now() - startedAt)
    const report = { routeId: route.routeId, origin, category, elapsedMs, code: errorCode }
    console.error(`[model-proxy] upstream request failed ${JSON.stringify(report)}`)
    // An incomplete reply must not look like a complete one.
    if (response.headersSent) response.destroy()
    else sendJson(response, status, { code, message, errorCode, attempt: attemptOf(error) }, sender)
  } finally {
    clearTimeout(readTimer)
    endWatch()
    // Reads the rest of a request that was answered early: the next one follows on the same connection.
    request.unpipe().resume()
  }
}

/** Describes the failed connection, by which the gateway recognises a failure of the user's proxy. */
function attemptOf(error: unknown) {
  const { errors } = Object(error) as { errors?: unknown[] }
  const { message, port, address, hostname } = Object(errors?.[0] ?? error) as Record<string, unknown>
  return { message, port, address, hostname }
}

function sendJson(response: ServerResponse, status: number, body: object, headers = {}): void {
  response.writeHead(status, { "content-type": "application/json; charset=utf-8", ...headers })
  response.end(JSON.stringify(body))
}
