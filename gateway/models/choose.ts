import type { Model } from "./model.ts"
import { offlineModel } from "./offline.ts"
import { scriptedModel } from "./script.ts"

/** The models that answer a run of this session: the chosen one, then those to fall back on. */
export function modelsFor(_sessionKey: string): Model[] {
  const scripted = scriptedModel()
  if (scripted) return [scripted]
  return [offlineModel]
}
