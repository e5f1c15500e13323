import { currentConfig } from "../../config/config.ts"
import { log } from "../../core/log.ts"
import { referencesIn, resolveModel } from "../../models/resolve.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { askService, type ImageRequest } from "./ask-service.ts"
import { saveImage } from "./save-image.ts"

/** Milliseconds for all models together. The page waits hardly longer. */
const longestWait = 180_000

/** Generates an image with the configured model or one of its fallbacks. Returns the image's path. */
export async function makeImage(wish: ImageRequest, sessionKey: string, stop?: AbortSignal): Promise<string> {
  const { agentId } = parseSessionKey(sessionKey)
  const choice = currentConfig().agents?.defaults?.imageGenerationModel
  const { timeoutMs } = typeof choice === "object" ? choice : {}
  const giveUpAt = Date.now() + longestWait
  let first: unknown
  for (const reference of referencesIn(choice)) {
    const timeout = Math.min(timeoutMs || longestWait, giveUpAt - Date.now())
    if (timeout <= 0) break
    try {
      const [image] = await askService(resolveModel(reference, agentId), wish, { timeout, stop })
      return saveImage(image!.bytes, wish.prompt, image!.extension)
    } catch (error) {
      stop?.throwIfAborted()
      log.info(`${reference} generated no image: ${(error as Error).name}`)
      first ??= error
    }
  }
  throw first ?? new Error("No model for pictures is set (agents.defaults.imageGenerationModel)")
}
