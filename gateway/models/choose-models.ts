import { log } from "../core/log.ts"
import { parseSessionKey } from "../sessions/session-key.ts"
import type { Model } from "./model.ts"
import { offlineModel } from "./offline.ts"
import { providerModel } from "./provider.ts"
import { modelOfChat, modelReferences, resolveModel } from "./resolve-model.ts"

let scriptedModel: () => Model | undefined = () => undefined

/** Replaces all models while `model` returns one, for scripted replies in tests. */
export function setScriptedModel(model: typeof scriptedModel) {
  scriptedModel = model
}

/** Returns the models for a session: the chosen one, then its fallbacks. */
export function modelsFor(sessionKey: string): Model[] {
  const scripted = scriptedModel()
  if (scripted) return [scripted]
  const references = modelReferences(sessionKey)
  if (!references.length) return [offlineModel]
  const { agentId } = parseSessionKey(sessionKey)
  const [first, ...others] = references
  const fallbacks = others.flatMap(reference => {
    try {
      return [providerModel(resolveModel(reference, agentId))]
    } catch (error) {
      log.info(`A fallback model is left out: ${(error as Error).message}`)
      return []
    }
  })
  return [providerModel(resolveModel(first!, agentId, Boolean(modelOfChat(sessionKey)))), ...fallbacks]
}
