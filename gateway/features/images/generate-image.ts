import { currentConfig } from "../../config/config.ts"
import { log } from "../../core/log.ts"
import { referencesIn, resolveModel } from "../../models/resolve.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { type ImageRequest, requestImages } from "./request-images.ts"
import { saveImage } from "./save-image.ts"

/** Milliseconds for all models together. The page waits hardly longer. */
const totalTimeoutMs = 180_000

/** Generates an image with the configured model or one of its fallbacks. Returns the image's path. */
export async function makeImage(
  imageRequest: ImageRequest,
  sessionKey: string,
  stop?: AbortSignal,
): Promise<string> {
  const { agentId } = parseSessionKey(sessionKey)
  const choice = currentConfig().agents?.defaults?.imageGenerationModel
  const { timeoutMs } = typeof choice === "object" ? choice : {}
  const giveUpAt = Date.now() + totalTimeoutMs
  let first: unknown
  for (const reference of referencesIn(choice)) {
    const timeout = Math.min(timeoutMs || totalTimeoutMs, giveUpAt - Date.now())
    if (timeout <= 0) break
    try {
      const [image] = await requestImages(resolveModel(reference, agentId), imageRequest, { timeout, stop })
      return saveImage(image!.bytes, imageRequest.prompt, image!.extension)
    } catch (error) {
      stop?.throwIfAborted()
      log.info(`${reference} generated no image: ${(error as Error).name}`)
      first ??= error
    }
  }
  throw first ?? new Error("No model for pictures is set (agents.defaults.imageGenerationModel)")
}
