import { startHttpService } from "./http-service.ts"
import { redCircle } from "./red-circle.ts"

/** "wait" leaves requests open until the next word. */
type Behaviour = "picture" | "link" | "wait" | { status: number; message: string }

type Ordered = {
  path: string
  authorization?: string
  body: { model: string; prompt: string; n: number; size?: string }
}

/** A local server that makes pictures as a service does: always a red circle of 1024 by 1024. */
export async function startImages() {
  const ordered: Ordered[] = []
  const waiting: (() => void)[] = []
  let behaviour: Behaviour = "picture"

  const service = await startHttpService(async ({ path, method, headers, body }) => {
    if (method === "GET") return redCircle
    ordered.push({ path, authorization: headers.authorization, body })
    while (behaviour === "wait") await new Promise<void>(resolve => waiting.push(resolve))
    if (typeof behaviour === "object")
      return { status: behaviour.status, error: { message: behaviour.message } }
    const picture =
      behaviour === "link" ? { url: `${url}/circle` } : { b64_json: redCircle.toString("base64") }
    return { created: 1, data: [picture] }
  })
  const { url } = service

  return {
    url,
    ordered,
    /** How it answers from now on, also those who wait. */
    will(next: Behaviour) {
      behaviour = next
      for (const goOn of waiting.splice(0)) goOn()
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
    close: service.close,
  }
}
