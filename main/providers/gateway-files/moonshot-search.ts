import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { setAt, valueAt } from "../../gateway/config/object-path.ts"
import { unfoldPluginList } from "../../gateway/plugins/catalog/registrations.ts"
import { vendorUrl } from "../endpoints.ts"

/** Sets up Moonshot's web search, which the gateway uses through a plug-in. The plug-in's id is the provider key. */
export function applyMoonshotWebSearch(config: JsonObject, key: string): void {
  if (key === "moonshot") {
    const older = valueAt(config, "tools.web.search.kimi")
    migrateMoonshotWebSearch(config, key, isPlainObject(older) ? older : {})
    removeLegacyKimiSearch(config)
  }
  if (key === "moonshot-global") migrateMoonshotWebSearch(config, key)
}

function migrateMoonshotWebSearch(
  config: JsonObject,
  key: "moonshot" | "moonshot-global",
  older: JsonObject = {},
): void {
  unfoldPluginList(config)
  const path = `plugins.entries.${key}.config.webSearch`
  const current = valueAt(config, path)
  const { apiKey: _, ...settings } = { ...older, ...(isPlainObject(current) ? current : {}) }
  setAt(config, path, { ...settings, baseUrl: vendorUrl(key) })
}

/** Removes the search settings from before there were plug-ins. */
function removeLegacyKimiSearch(config: JsonObject): void {
  const search = valueAt(config, "tools.web.search")
  if (!isPlainObject(search) || !("kimi" in search)) return
  delete search.kimi
  for (const path of ["tools.web.search", "tools.web", "tools"]) removeIfEmpty(config, path)
}

function removeIfEmpty(config: JsonObject, path: string): void {
  const at = path.lastIndexOf(".")
  const parent = at < 0 ? config : valueAt(config, path.slice(0, at))
  const name = path.slice(at + 1)
  if (!isPlainObject(parent)) return
  const part = parent[name]
  if (isPlainObject(part) && !Object.keys(part).length) delete parent[name]
}
