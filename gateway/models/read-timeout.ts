import { isHosted } from "./hosted-services.ts"
import { isOllama } from "./ollama/ollama-fetch.ts"
import type { ModelSettings } from "./resolve-model.ts"

const defaultSeconds = 180
const longSeconds = 900

/**
 * Returns the read timeout in seconds. Google's models reason without output, and send a tool call only when it is
 * complete: a file of 40 KB takes minutes. Ollama is silent while it loads a model or reads a long chat. Both can be
 * behind a custom address, which gets the long timeout as well.
 */
export function readTimeoutSeconds(settings: ModelSettings): number {
  const { api, baseUrl, request } = settings.entry
  const isSlow = api === "google-generative-ai" || isOllama(settings)
  const seconds = request?.timeoutSeconds || (baseUrl && !isHosted(baseUrl) ? longSeconds : defaultSeconds)
  return isSlow ? Math.max(seconds, longSeconds) : seconds
}
