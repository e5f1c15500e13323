import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"

/** What the provider does with one request. */
export type Scripted =
  | { status: number; message: string; headers?: Record<string, string> }
  /** The data of each server-sent event. `cut` closes the connection behind them, `hang` leaves it open. */
  | { events: object[]; pauseMs?: number; end?: "cut" | "hang" }

/** A small HTTP server that speaks as a model provider: one scripted answer for each request, the last again. */
export async function startProvider(...script: Scripted[]) {
  // biome-ignore lint/suspicious/noExplicitAny: a test looks into whatever was sent
  const requests: { url: string; headers: Record<string, unknown>; body: any }[] = []
  const respond = async (request: IncomingMessage, response: ServerResponse) => {
    let text = ""
    for await (const chunk of request) text += chunk
    const isJson = request.headers["content-type"]?.includes("json")
    requests.push({ url: request.url!, headers: request.headers, body: isJson ? JSON.parse(text) : text })
    const next = script.length > 1 ? script.shift()! : script[0]!
    await answer(response, next)
  }
  const server = createServer((request, response) => {
    // Whoever asked has gone in the middle of it.
    respond(request, response).catch(() => response.destroy())
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    /** Takes the place of what is left of the script. */
    play: (...next: Scripted[]) => void script.splice(0, script.length, ...next),
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

async function answer(response: ServerResponse, scripted: Scripted) {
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

const usage = { prompt_tokens: 10, completion_tokens: 5, total_tokens: 15 }

/** Chunks of the chat-completions form. */
export const completion = {
  text: (...words: string[]) =>
    words.map(content => ({ id: "c", choices: [{ index: 0, delta: { content } }] })),
  thought: (text: string) => ({ id: "c", choices: [{ index: 0, delta: { reasoning_content: text } }] }),
  call: (index: number, part: { id?: string; name?: string; arguments?: string }) => {
    const { id, ...call } = part
    const tool = { index, ...(id && { id, type: "function" }), function: call }
    return { id: "c", choices: [{ index: 0, delta: { tool_calls: [tool] } }] }
  },
  end: (reason = "stop", withUsage = true) => ({
    id: "c",
    choices: [{ index: 0, delta: {}, finish_reason: reason }],
    ...(withUsage && { usage }),
  }),
}
