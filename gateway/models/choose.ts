import { log } from "../config/log.ts"
import { parseSessionKey } from "../sessions/session-key.ts"
import type { Model } from "./model.ts"
import { offlineModel } from "./offline.ts"
import { providerModel } from "./provider.ts"
import { modelOfChat, modelReferences, resolveModel } from "./resolve.ts"

let standIn: () => Model | undefined = () => undefined

/** Has something else answer in place of all models, whenever it is there. */
export function letAnswer(model: typeof standIn) {
  standIn = model
}

/** The models that answer a run of this session: the chosen one, then those to fall back on. */
export function modelsFor(sessionKey: string): Model[] {
  const other = standIn()
  if (other) return [other]
  const references = modelReferences(sessionKey)
  if (!references.length) return [offlineModel]
  const { agentId } = parseSessionKey(sessionKey)
  const [first, ...others] = references
  const spares = others.flatMap(reference => {
    try {
      return [providerModel(resolveModel(reference, agentId))]
    } catch (error) {
      log.info(`A fallback is left out: ${(error as Error).message}`)
      return []
    }
  })
  return [providerModel(resolveModel(first!, agentId, Boolean(modelOfChat(sessionKey)))), ...spares]
}
