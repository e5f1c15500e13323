import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { type ReplyPart, replyEvents } from "./endpoints.ts"
import { refusalOf } from "./refusals/index.ts"

export { completion } from "./chat-completion.ts"

/** A response to one request. */
export type ScriptedResponse =
  | { status: number; message: string; headers?: Record<string, string> }
  /** The data of each server-sent event. Then `cut` breaks the connection, and `hang` leaves it open. */
  | { events: object[]; pauseMs?: number; end?: "cut" | "hang" }
  /** A reply, in the format of the requested endpoint. */
  | { says: ReplyPart[] }

// biome-ignore lint/suspicious/noExplicitAny: a test looks into whatever was sent
export type ReceivedRequest = { url: string; headers: Record<string, unknown>; body: any }

/**
 * Starts a fake model provider: an HTTP server that sends the scripted responses in order, and repeats the last one. It
 * rejects what the real services reject.
 */
export async function startProvider(
  ...script: (ScriptedResponse | ((request: ReceivedRequest) => ScriptedResponse))[]
) {
  const requests: ReceivedRequest[] = []
  const respond = async (request: IncomingMessage, response: ServerResponse) => {
    let text = ""
    for await (const chunk of request) text += chunk
    const isJson = request.headers["content-type"]?.includes("json")
    const url = request.url!
    const asked = { url, headers: request.headers, body: isJson ? JSON.parse(text) : text }
    requests.push(asked)
    const message = isJson && refusalOf(url, text)
    if (message) return await sendResponse(response, { status: 400, message })
    const found = script.length > 1 ? script.shift()! : script[0]!
    const next = typeof found === "function" ? found(asked) : found
    await sendResponse(response, "says" in next ? { events: replyEvents(url, next.says) } : next)
  }
  const server = createServer((request, response) => {
    // The client has disconnected in the middle of the request.
    respond(request, response).catch(() => response.destroy())
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    /** Replaces the rest of the script. */
    play: (...next: ScriptedResponse[]) => void script.splice(0, script.length, ...next),
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

async function sendResponse(
  response: ServerResponse,
  scripted: Exclude<ScriptedResponse, { says: ReplyPart[] }>,
) {
  if ("status" in scripted) {
    const { status, message, headers } = scripted
    response.writeHead(status, { "content-type": "application/json", ...headers })
    const isText = headers?.["content-type"]
    response.end(isText ? message : JSON.stringify({ type: "error", error: { message, type: "error" } }))
    return
  }
  response.writeHead(200, { "content-type": "text/event-stream" })
  for (const event of scripted.events) {
    const name = "type" in event ? `event: ${event.type}\n` : ""
    response.write(`${name}data: ${JSON.stringify(event)}\n\n`)
    if (scripted.pauseMs) await new Promise(resolve => setTimeout(resolve, scripted.pauseMs))
  }
  if (scripted.end === "cut") response.destroy()
  else if (scripted.end !== "hang")
    response.end("type" in (scripted.events[0] ?? {}) ? "" : "data: [DONE]\n\n")
}
