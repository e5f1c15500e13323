import type { AgentRecord } from "../../../../common/host/agents.ts"
import { parseModelRef } from "../../../../common/model-refs.ts"
import type { ProviderChoice } from "../../../core/stores/model-choices.ts"

/** A model as it is chosen: its provider, and what is typed beside it. */
export interface ModelFields {
  providerKey: string
  modelId: string
}

export const noModel: ModelFields = { providerKey: "", modelId: "" }

/** What the fields hold until somebody changes them. */
export const initialModelFields = (
  agent: Pick<AgentRecord, "modelRef" | "overrideModelRef"> | undefined,
  defaultModelRef: string | null,
  choices: readonly ProviderChoice[],
): ModelFields =>
  parseModelRef(agent?.overrideModelRef) ??
  parseModelRef(agent?.modelRef) ??
  parseModelRef(defaultModelRef) ?? { ...noModel, providerKey: choices[0]?.runtimeProviderKey ?? "" }

/** Another provider comes with its own model, unless somebody has typed one: it rarely has that of the last one. */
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

/** The model's full name; empty while one half is missing. */
export function composeModelRef({ providerKey, modelId }: ModelFields): string {
  const id = modelId.trim()
  return providerKey && id && `${providerKey}/${id}`
}

/** The default model is no choice of the agent's own: it would stay when the default changes. */
export function overrideToStore(fields: ModelFields, defaultModelRef: string | null): string | null {
  const ref = composeModelRef(fields)
  return ref && ref !== defaultModelRef?.trim() ? ref : null
}
