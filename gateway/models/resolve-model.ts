import { readFileSync } from "node:fs"
import { join } from "node:path"
import {
  type Config,
  currentConfig,
  type ModelChoice,
  type ModelEntry,
  type ProviderEntry,
} from "../config/config.ts"
import { findAgent } from "../config/find-agent.ts"
import { configSchema } from "../config/schema.ts"
import { readEntry } from "../sessions/index-file.ts"
import { parseSessionKey } from "../sessions/session-key.ts"
import { agentFolder } from "./agent-folders.ts"
import { adviceWhenGone, missingProviderError } from "./missing-provider.ts"
import { ModelError } from "./model.ts"

export type ModelSettings = {
  provider: string
  /** The provider's display name. */
  name: string
  id: string
  /** The provider's settings. */
  entry: ProviderEntry
  /** The model's own settings. */
  model: Partial<ModelEntry>
  /** What the user can do if the provider no longer has the model. */
  adviceWhenGone?: string
  /** The folder with the agent's credentials. */
  agentDir: string
}

/** Returns the model that the user chose for this chat alone, or undefined. */
export const modelOfChat = (sessionKey: string) => readEntry(sessionKey)?.modelOverride

/** Returns a session's model and its fallbacks, as "provider/model". Empty if none is configured. */
export function modelReferences(sessionKey: string): string[] {
  const own = modelOfChat(sessionKey)
  if (own) return [own]
  const { agentId } = parseSessionKey(sessionKey)
  const ofAgent = referencesIn(findAgent(agentId)?.model)
  return ofAgent.length ? ofAgent : referencesIn(currentConfig().agents?.defaults?.model)
}

export function referencesIn(choice: ModelChoice | undefined): string[] {
  const { primary, fallbacks = [] } = typeof choice === "string" ? { primary: choice } : (choice ?? {})
  return primary ? [...new Set([primary, ...fallbacks])] : []
}

/**
 * Finds a model by "provider/model" in the current settings. `isOfChat` means that the chat chose it, not the settings.
 */
export const resolveModel = (reference: string, agentId: string, isOfChat = false) =>
  findModel(reference, currentConfig(), agentFolder(agentId), isOfChat)

export function findModel(
  reference: string,
  config: Config,
  agentDir: string,
  isOfChat = false,
): ModelSettings {
  const slash = reference.indexOf("/")
  if (slash < 1)
    throw new ModelError("other", `The model "${reference}" names no provider: write <provider>/<model>`)
  const provider = reference.slice(0, slash)
  let id = reference.slice(slash + 1)
  const configured = config.models?.providers?.[provider]
  const registered = registeredProvider(agentDir, provider)
  if (!configured && !registered) throw missingProviderError(provider, id, isOfChat, config)
  const entry = { ...registered, ...withoutUndefined(configured) }
  if (isModelId(reference, entry)) id = reference
  const find = (entry?: ProviderEntry) => entry?.models?.find(model => model.id === id)
  return {
    provider,
    name: entry.name?.trim() || provider,
    id,
    entry,
    model: { ...find(registered), ...withoutUndefined(find(configured)) },
    adviceWhenGone: adviceWhenGone(Boolean(find(configured)), isOfChat),
    agentDir,
  }
}

/**
 * Whether the whole reference is the model's id: some services repeat their name in it, as in "nvidia/nemotron". At
 * OpenRouter every id begins with a maker, and in "openrouter/auto" that is OpenRouter itself.
 */
const isModelId = (reference: string, { models, baseUrl = "" }: ProviderEntry) =>
  models?.some(({ id }) => id === reference) ||
  (/^openrouter\/[^/]+$/.test(reference) && URL.parse(baseUrl)?.hostname === "openrouter.ai")

/** Reads a provider from the agent's own registry, which fills the gaps of the configuration. */
function registeredProvider(agentDir: string, provider: string): ProviderEntry | undefined {
  try {
    const models = JSON.parse(readFileSync(join(agentDir, "models.json"), "utf8"))
    return configSchema.parse({ models }).models?.providers?.[provider]
  } catch {
    return undefined
  }
}

const withoutUndefined = <T extends object>(value?: T): Partial<T> =>
  Object.fromEntries(Object.entries(value ?? {}).filter(([, field]) => field !== undefined)) as Partial<T>
