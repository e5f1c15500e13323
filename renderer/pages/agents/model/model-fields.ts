import type { AgentRecord } from "../../../../common/host/agents.ts"
import { parseModelRef } from "../../../../common/model-refs.ts"
import type { ProviderChoice } from "../../../core/stores/model-choices.ts"

/** What the form holds. Either field can be empty. */
export interface ModelFields {
  providerKey: string
  modelId: string
}

export const noModel: ModelFields = { providerKey: "", modelId: "" }

/** Returns the initial values: the agent's own model, the model in use, the default one, or else only a provider. */
export const initialModelFields = (
  agent: Pick<AgentRecord, "modelRef" | "overrideModelRef"> | undefined,
  defaultModelRef: string | null,
  choices: readonly ProviderChoice[],
): ModelFields =>
  parseModelRef(agent?.overrideModelRef) ??
  parseModelRef(agent?.modelRef) ??
  parseModelRef(defaultModelRef) ?? { ...noModel, providerKey: choices[0]?.runtimeProviderKey ?? "" }

/**
 * Switches to another provider, and to its configured model unless the user has typed an id: providers rarely offer the
 * same models.
 */
export function withProvider(
  { providerKey: last, modelId }: ModelFields,
  providerKey: string,
  choices: readonly ProviderChoice[],
): ModelFields {
  const configured = (key: string) =>
    choices.find(choice => choice.runtimeProviderKey === key)?.configuredModelId ?? ""
  const isTyped = modelId.trim() && modelId !== configured(last)
  return { providerKey, modelId: isTyped ? modelId : configured(providerKey) }
}

/** Returns "provider/model", or "" while one of the two is empty. */
export function composeModelRef({ providerKey, modelId }: ModelFields): string {
  const id = modelId.trim()
  return providerKey && id && `${providerKey}/${id}`
}

/**
 * Returns the model to store as the agent's own. Null for the default model: stored here, it would stay when the
 * default changes.
 */
export function overrideToStore(fields: ModelFields, defaultModelRef: string | null): string | null {
  const ref = composeModelRef(fields)
  return ref && ref !== defaultModelRef?.trim() ? ref : null
}
