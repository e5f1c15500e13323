import { startHttpService } from "./http-service.ts"
import { redCircle } from "./red-circle.ts"

/** `"wait"` leaves requests open until the next call of `respondWith`. */
type Behaviour = "picture" | "link" | "wait" | { status: number; message: string }

type ImageRequest = {
  path: string
  authorization?: string
  body: { model: string; prompt: string; n: number; size?: string }
}

/** Starts a fake service for image generation. It always returns a red circle of 1024 by 1024 pixels. */
export async function startImages() {
  const ordered: ImageRequest[] = []
  const waiting: (() => void)[] = []
  let behaviour: Behaviour = "picture"

  const service = await startHttpService(async ({ path, method, headers, body }) => {
    if (method === "GET") return redCircle
    ordered.push({ path, authorization: headers.authorization, body })
    while (behaviour === "wait") await new Promise<void>(resolve => waiting.push(resolve))
    if (typeof behaviour === "object")
      return { status: behaviour.status, error: { message: behaviour.message } }
    const image = behaviour === "link" ? { url: `${url}/circle` } : { b64_json: redCircle.toString("base64") }
    return { created: 1, data: [image] }
  })
  const { url } = service

  return {
    url,
    ordered,
    /** Sets how it responds from now on, also to the requests that it has left open. */
    respondWith(next: Behaviour) {
      behaviour = next
      for (const goOn of waiting.splice(0)) goOn()
    },
    /** The settings that make it the agents' service for images. */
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
