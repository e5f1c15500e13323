import { parseModelRef, storedModelName, withoutProviderKey } from "../../../common/model-refs.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import type { CatalogModel, ProviderAccount } from "../../../common/provider-account.ts"
import { trimmedText } from "../../core/text-of.ts"

/** Returns the models in a provider's entry of the gateway's configuration. */
export function readCatalog(entry: JsonObject | undefined): CatalogModel[] {
  const models = Array.isArray(entry?.models) ? entry.models.filter(isPlainObject) : []
  const catalog = new Map<string, CatalogModel>()
  for (const model of models) {
    const id = trimmedText(model.id)
    if (!id || catalog.has(id)) continue
    const input = Array.isArray(model.input) ? model.input : []
    const seesImages = model.supportsVision === true || input.includes("image") || input.includes("video")
    catalog.set(id, {
      ...model,
      id,
      name: trimmedText(model.name) ?? id,
      ...(seesImages && { supportsVision: true }),
    })
  }
  return [...catalog.values()]
}

/** Returns the account with the models that it offers, for the page. The stored account stays unchanged. */
export function withCatalog(
  account: ProviderAccount,
  key: string,
  catalog: CatalogModel[],
  defaultModel: string | null,
): ProviderAccount {
  if (!catalog.length) return account
  const ids = catalog.map(({ id }) => id)
  const gatewayDefault = parseModelRef(defaultModel)
  const wanted = [
    gatewayDefault?.providerKey === key ? gatewayDefault.modelId : "",
    withoutProviderKey(account.model ?? "", key),
  ]
  const chosen = wanted.find(id => ids.includes(id)) ?? ids[0]!
  const model = account.model || storedModelName(chosen, key)
  const others = ids.filter(id => id !== chosen).map(id => `${key}/${id}`)
  const fallbackModels = account.fallbackModels ?? []
  const stored = account.metadata?.modelCatalog ?? []
  const modelCatalog = withModelFirst(
    withoutProviderKey(model, key),
    stored.length < catalog.length ? catalog : stored,
  )
  return {
    ...account,
    model,
    fallbackModels: fallbackModels.length < others.length ? others : fallbackModels,
    metadata: { ...account.metadata, modelCatalog },
  }
}

/** Puts a model first: the page takes the first one for the current one. */
function withModelFirst(id: string, catalog: CatalogModel[]): CatalogModel[] {
  const first = catalog.find(model => model.id === id) ?? { id, name: id }
  return [first, ...catalog.filter(model => model !== first)]
}
