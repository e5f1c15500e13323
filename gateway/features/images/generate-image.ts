import { currentConfig } from "../../config/config.ts"
import { log } from "../../core/log.ts"
import { referencesIn, resolveModel } from "../../models/resolve-model.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { type ImageRequest, requestImages } from "./request-images.ts"
import { saveImage } from "./save-image.ts"

/** Milliseconds for all models together. The page waits hardly longer. */
const totalTimeoutMs = 180_000

/** Generates an image with the configured model or one of its fallbacks. Returns the image's path. */
export async function generateAndSaveImage(
  imageRequest: ImageRequest,
  sessionKey: string,
  stop?: AbortSignal,
): Promise<string> {
  const { agentId } = parseSessionKey(sessionKey)
  const choice = currentConfig().agents?.defaults?.imageGenerationModel
  const { timeoutMs: modelTimeoutMs } = typeof choice === "object" ? choice : {}
  const giveUpAt = Date.now() + totalTimeoutMs
  let firstError: unknown
  for (const reference of referencesIn(choice)) {
    const timeoutMs = Math.min(modelTimeoutMs || totalTimeoutMs, giveUpAt - Date.now())
    if (timeoutMs <= 0) break
    try {
      const model = resolveModel(reference, agentId)
      const [image] = await requestImages(model, imageRequest, { timeoutMs, stop })
      return saveImage(image!.bytes, imageRequest.prompt, image!.extension)
    } catch (error) {
      stop?.throwIfAborted()
      log.info(`${reference} generated no image: ${(error as Error).name}`)
      firstError ??= error
    }
  }
  throw firstError ?? new Error("No model for pictures is set (agents.defaults.imageGenerationModel)")
}
