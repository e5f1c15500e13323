import { currentConfig, type ModelChoice } from "../config/config.ts"
import { endpointOf } from "../models/language-model.ts"
import { referencesIn, resolveModel } from "../models/resolve-model.ts"
import { defaultAgent } from "../sessions/workspaces.ts"

/** Returns a line for each configured model that can't answer, with the reason that the chat would show. */
export function modelProblems(): string[] {
  const { defaults, list = [] } = currentConfig().agents ?? {}
  const choices: [string, string, ModelChoice | undefined][] = [
    ["agents.defaults.model", defaultAgent(), defaults?.model],
    ["agents.defaults.imageGenerationModel", defaultAgent(), defaults?.imageGenerationModel],
    ...list.map(({ id, model }): (typeof choices)[number] => [`agents.list.${id}.model`, id, model]),
  ]
  return choices.flatMap(([setting, agentId, choice]) =>
    referencesIn(choice).flatMap(reference => {
      try {
        endpointOf(resolveModel(reference, agentId))
        return []
      } catch (error) {
        return [`${setting}: ${(error as Error).message}`]
      }
    }),
  )
}
