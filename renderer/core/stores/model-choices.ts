import { parseModelRef, runtimeProviderKey, withoutProviderKey } from "../../../common/model-refs.ts"
import type { CatalogModel, ProviderAccount, ProviderVendor } from "../../../common/provider-account.ts"
import { usableAccounts } from "../../../common/usable-accounts.ts"
import type { ProviderStatus } from "./provider-status.ts"

/** The entries of the pickers for providers and models, derived from the provider accounts. */

export interface ProviderChoice {
  runtimeProviderKey: string
  accountId: string
  label: string
  modelIdPlaceholder?: string
  configuredModelId?: string
}

export interface ModelChoice {
  modelRef: string
  modelId: string
  label: string
  runtimeProviderKey: string
  accountId: string
}

type Statuses = readonly Pick<ProviderStatus, "id" | "hasKey">[]
type List<T> = readonly T[] | null | undefined

export function modelRefDisplayName(ref: string | null | undefined): string {
  return parseModelRef(ref)?.modelId ?? (ref?.trim() || "Model")
}

/** Returns the choice for a reference. If it is only a model's id, any provider will do. */
export function findModelChoice(
  choices: List<ModelChoice>,
  ref: string | null | undefined,
): ModelChoice | undefined {
  const text = ref?.trim()
  if (!text) return undefined
  const bare = parseModelRef(text) === null
  return listOf(choices).find(choice => choice.modelRef === text || (bare && choice.modelId === text))
}

export function pickDefaultModelRef(
  agent: { overrideModelRef?: string | null; modelRef?: string | null } | null | undefined,
  choices: List<ModelChoice>,
  fallback?: string | null,
): string | null {
  return agent?.overrideModelRef || listOf(choices)[0]?.modelRef || agent?.modelRef || fallback || null
}

export function providerChoicesForRuntime(
  accounts: List<ProviderAccount>,
  statuses: List<Statuses[number]>,
  vendors: List<ProviderVendor>,
  defaultAccountId: string | null,
): ProviderChoice[] {
  const choices = new Map<string, ProviderChoice>()
  for (const account of offeredAccounts(accounts, statuses, defaultAccountId)) {
    const key = runtimeProviderKey(account)
    if (!key || choices.has(key)) continue
    const vendor = listOf(vendors).find(({ id }) => id === account.vendorId)
    choices.set(key, {
      runtimeProviderKey: key,
      accountId: account.id,
      label: `${account.label} (${vendor?.name || account.vendorId})`,
      modelIdPlaceholder: vendor?.modelIdPlaceholder,
      configuredModelId: account.model && withoutProviderKey(account.model, key),
    })
  }
  return [...choices.values()]
}

export function modelChoicesForRuntime(
  accounts: List<ProviderAccount>,
  statuses: List<Statuses[number]>,
  defaultAccountId: string | null,
): ModelChoice[] {
  const choices = new Map<string, ModelChoice>()
  for (const account of offeredAccounts(accounts, statuses, defaultAccountId)) {
    const key = runtimeProviderKey(account)
    const catalog = listOf(account.metadata?.modelCatalog)
    for (const modelId of modelIdsOf(account, catalog, key)) {
      const modelRef = `${key}/${modelId}`
      if (!modelId || choices.has(modelRef)) continue
      const label = catalog.find(({ id }) => id === modelId)?.name?.trim() || modelId
      choices.set(modelRef, { modelRef, modelId, label, runtimeProviderKey: key, accountId: account.id })
    }
  }
  return [...choices.values()]
}

/**
 * Adds the provider's name to models that several providers offer under the same name, since not every provider may be
 * allowed to read the chat. It comes first because the button that shows the choice truncates long names.
 */
export function disambiguateChoices(
  choices: readonly ModelChoice[],
  accounts: List<ProviderAccount>,
): ModelChoice[] {
  const names = new Map(listOf(accounts).map(({ id, label }) => [id, label]))
  return choices.map(choice => {
    const hasNamesake = choices.some(other => other !== choice && other.label === choice.label)
    return hasNamesake ? { ...choice, label: `${names.get(choice.accountId)} · ${choice.label}` } : choice
  })
}

function modelIdsOf(account: ProviderAccount, catalog: readonly CatalogModel[], key: string): string[] {
  // The provider's own names, which stay complete even if they begin with its key: "groq/compound".
  const offered = catalog.flatMap(({ id }) => (typeof id === "string" && id.trim()) || [])
  if (offered.length) return offered
  // An account without a model of its own isn't set up yet, even if it has fallbacks.
  const models = account.model?.trim() ? [account.model, ...listOf(account.fallbackModels)] : []
  return models.map(model => withoutProviderKey(model.trim(), key))
}

function offeredAccounts(
  accounts: List<ProviderAccount>,
  statuses: List<Statuses[number]>,
  defaultAccountId: string | null,
): ProviderAccount[] {
  const statusById = new Map(listOf(statuses).map(status => [status.id, status]))
  return usableAccounts(listOf(accounts), statusById, defaultAccountId)
}

const listOf = <T>(value: List<T>): readonly T[] => (Array.isArray(value) ? value : [])
