import { isHosted } from "./hosted-services.ts"
import { isOllama } from "./ollama/fetch.ts"
import type { ModelSettings } from "./resolve.ts"

const usual = 180
const long = 900

/**
 * For how many seconds a provider may be silent. Google thinks in secret, and sends a call only when all of it is
 * written: a file of 40 KB takes it minutes. Ollama is silent while it loads a model or reads a long chat. And either
 * can stand behind an address that somebody typed.
 */
export function silenceOf(settings: ModelSettings): number {
  const { api, baseUrl, request } = settings.entry
  const isSlow = api === "google-generative-ai" || isOllama(settings)
  const own = request?.timeoutSeconds || (baseUrl && !isHosted(baseUrl) ? long : usual)
  return isSlow ? Math.max(own, long) : own
}
