import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { redCircle } from "./red-circle.ts"

/** "wait" leaves requests open until the next word. */
type Behaviour = "picture" | "link" | "wait" | { status: number; message: string }

export type Ordered = {
  path: string
  authorization?: string
  body: { model: string; prompt: string; n: number; size?: string }
}

/** A local server that makes pictures as a service does: always a red circle of 1024 by 1024. */
export async function startImages() {
  const ordered: Ordered[] = []
  const waiting: ServerResponse[] = []
  let behaviour: Behaviour = "picture"

  const respond = async (request: IncomingMessage, response: ServerResponse) => {
    if (request.method === "GET") return response.end(redCircle)
    let text = ""
    for await (const chunk of request) text += chunk
    const { url: path = "", headers } = request
    ordered.push({ path, authorization: headers.authorization, body: JSON.parse(text) })
    answer(response)
  }
  const server = createServer((request, response) => {
    // Whoever asked has gone in the middle of it.
    respond(request, response).catch(() => response.destroy())
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  function answer(response: ServerResponse) {
    if (behaviour === "wait") return void waiting.push(response)
    const status = typeof behaviour === "object" ? behaviour.status : 200
    response.writeHead(status, { "content-type": "application/json" })
    if (typeof behaviour === "object")
      return response.end(JSON.stringify({ error: { message: behaviour.message } }))
    const picture =
      behaviour === "link" ? { url: `${url}/circle` } : { b64_json: redCircle.toString("base64") }
    response.end(JSON.stringify({ created: 1, data: [picture] }))
  }

  return {
    url,
    ordered,
    /** How it answers from now on, also those who wait. */
    will(next: Behaviour) {
      behaviour = next
      for (const response of waiting.splice(0)) answer(response)
    },
    /** Its part of the settings: as the agents' service for pictures. */
    config: {
      models: {
        providers: {
          "tessro-openai-image": {
            baseUrl: `${url}/v1`,
            api: "openai-completions",
            apiKey: "image-key",
            models: [{ id: "gpt-image-2" }],
          },
        },
      },
      agents: { defaults: { imageGenerationModel: { primary: "tessro-openai-image/gpt-image-2" } } },
    },
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
