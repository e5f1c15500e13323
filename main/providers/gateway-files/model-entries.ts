import { runtimeProviderKey, withoutProviderKey } from "../../../common/model-refs.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { hasVisionSupport, platformAccountId } from "../../../common/platform-account.ts"
import type { CatalogModel, ProviderAccount } from "../../../common/provider-account.ts"
import { abilitiesOf, type ModelAbilities } from "./known-models.ts"

export interface ModelCost {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
}

/** A model as the gateway's files contain it. */
export interface ModelEntry extends Partial<ModelAbilities> {
  id: string
  name: string
  cost: ModelCost
  [field: string]: unknown
}

/** Returns the ids of the account's model and its fallbacks, without the provider key in front. */
export function collectModelIds(account: ProviderAccount): string[] {
  const key = runtimeProviderKey(account)
  const ids = [account.model ?? "", ...(account.fallbackModels ?? [])].map(model =>
    withoutProviderKey(model.trim(), key),
  )
  return [...new Set(ids.filter(Boolean))]
}

export function buildModelEntry(account: ProviderAccount, id: string): ModelEntry {
  const entry = { ...defaultModelEntry(id), ...abilitiesOf(id, account.vendorId) }
  return account.id === platformAccountId ? describedByPlatform(account, entry) : entry
}

export function defaultModelEntry(id: string, name = id): ModelEntry {
  return { id, name, cost: normalizeModelCost(undefined) }
}

export function normalizeModelCost(cost: unknown): ModelCost {
  const value = (field: keyof ModelCost) => {
    const price = isPlainObject(cost) ? cost[field] : undefined
    return typeof price === "number" && Number.isFinite(price) ? price : 0
  }
  return {
    input: value("input"),
    output: value("output"),
    cacheRead: value("cacheRead"),
    cacheWrite: value("cacheWrite"),
  }
}

/** Takes the model's capabilities from the platform's catalog. */
function describedByPlatform(account: ProviderAccount, entry: ModelEntry): ModelEntry {
  const listed = account.metadata?.modelCatalog?.find(({ id }) => id === entry.id)
  const { isDefault: _, supportsVision: __, name, ...fields } = listed ?? ({} as Partial<CatalogModel>)
  return {
    ...entry,
    ...fields,
    name: (listed && name?.trim()) || (listed ? entry.id : entry.name),
    cost: normalizeModelCost(fields.cost ?? entry.cost),
    input: listed?.supportsVision || hasVisionSupport(entry.id) ? ["text", "image"] : ["text"],
  }
}
