import type { ModelSettings } from "./resolve.ts"

/**
 * Ollama cuts the beginning off what is too long for it and says nothing. It tells how much the loaded model takes, which
 * on most machines is 4,096 tokens, whatever the model could.
 */
const served = new Map<string, number>()

export const servedWindow = (provider: string, id: string) => served.get(`${provider}/${id}`) ?? Infinity

/** Asked behind each answer: only then is the model loaded, and its user may have given it more room meanwhile. */
export async function noteServedWindow({ provider, id, entry }: ModelSettings): Promise<void> {
  const url = URL.parse(entry.baseUrl ?? "")
  if (!url || !(provider.startsWith("ollama") || entry.api === "ollama" || url.port === "11434")) return
  try {
    const answer = await fetch(entry.baseUrl!.replace(/(\/v1)?\/*$/, "/api/ps"), {
      signal: AbortSignal.timeout(2000),
    })
    const { models = [] } = (await answer.json()) as {
      models?: { model?: string; context_length?: number }[]
    }
    const size = models.find(({ model }) => model === id || model === `${id}:latest`)?.context_length
    if (size) served.set(`${provider}/${id}`, size)
  } catch {
    // An older one does not tell.
  }
}
