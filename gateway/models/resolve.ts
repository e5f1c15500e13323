import { readFileSync } from "node:fs"
import { join } from "node:path"
import { currentConfig, type ModelChoice, type ModelEntry, type ProviderEntry } from "../config/config.ts"
import { configFile, expandPath, statePath } from "../config/paths.ts"
import { configSchema } from "../config/schema.ts"
import { readEntry } from "../sessions/index-file.ts"
import { parseSessionKey } from "../sessions/session-key.ts"
import { ModelError } from "./model.ts"

/** A model as the settings describe it. */
export type ModelSettings = {
  provider: string
  id: string
  entry: ProviderEntry
  model: Partial<ModelEntry>
  /** Where the agent's credentials are. */
  agentDir: string
}

/** What answers a session: the model and those to fall back on, as "provider/model". None when none is set. */
export function modelReferences(sessionKey: string): string[] {
  const own = readEntry(sessionKey)?.modelOverride
  if (own) return [own]
  const { agentId } = parseSessionKey(sessionKey)
  const { agents } = currentConfig()
  const ofAgent = references(agents?.list?.find(agent => agent.id === agentId)?.model)
  return ofAgent.length ? ofAgent : references(agents?.defaults?.model)
}

function references(choice: ModelChoice | undefined): string[] {
  const { primary, fallbacks = [] } = typeof choice === "string" ? { primary: choice } : (choice ?? {})
  return primary ? [...new Set([primary, ...fallbacks])] : []
}

export function resolveModel(reference: string, agentId: string): ModelSettings {
  const slash = reference.indexOf("/")
  if (slash < 1)
    throw new ModelError("other", `The model "${reference}" names no provider: write <provider>/<model>`)
  const [provider, id] = [reference.slice(0, slash), reference.slice(slash + 1)]
  const agentDir = agentFolder(agentId)
  const configured = currentConfig().models?.providers?.[provider]
  const registered = registeredProvider(agentDir, provider)
  if (!configured && !registered) {
    throw new ModelError(
      "other",
      `The provider "${provider}" of the model ${reference} is not set up in ${configFile()}`,
    )
  }
  const find = (entry?: ProviderEntry) => entry?.models?.find(model => model.id === id)
  return {
    provider,
    id,
    entry: { ...registered, ...withoutGaps(configured) },
    model: { ...find(registered), ...withoutGaps(find(configured)) },
    agentDir,
  }
}

function agentFolder(agentId: string): string {
  const own = currentConfig().agents?.list?.find(agent => agent.id === agentId)?.agentDir
  return expandPath(own) ?? statePath("agents", agentId, "agent")
}

/** What the agent's own registry knows of a provider: it fills the gaps of the configuration. */
function registeredProvider(agentDir: string, provider: string): ProviderEntry | undefined {
  try {
    const models = JSON.parse(readFileSync(join(agentDir, "models.json"), "utf8"))
    return configSchema.parse({ models }).models?.providers?.[provider]
  } catch {
    return undefined
  }
}

const withoutGaps = <T extends object>(value?: T): Partial<T> =>
  Object.fromEntries(Object.entries(value ?? {}).filter(([, field]) => field !== undefined)) as Partial<T>
