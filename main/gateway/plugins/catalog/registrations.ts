import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { setAt, valueAt } from "../../config/object-path.ts"

/** Some users write the `plugins` section as a list of the paths to load. Turns it into an object. */
export function unfoldPluginList(config: JsonObject): void {
  if (Array.isArray(config.plugins)) config.plugins = { load: config.plugins }
}

/** Enables a plug-in, and allows it. */
export function enablePluginEntry(config: JsonObject, id: string): void {
  unfoldPluginList(config)
  setAt(config, `plugins.entries.${id}.enabled`, true)
  allowPlugin(config, id)
}

/** Adds a plug-in to the allowlist. Without a list, all plug-ins are allowed, so none is created. */
export function allowPlugin(config: JsonObject, id: string): void {
  const allow = valueAt(config, "plugins.allow")
  if (Array.isArray(allow) && !allow.includes(id)) allow.push(id)
}

/** Removes plug-ins from the configuration, along with sections that are then empty. Returns whether there were any. */
export function removePluginRegistrations(config: JsonObject, ids: readonly string[]): boolean {
  const { plugins } = config
  if (!isPlainObject(plugins)) return false
  const hadAllowed = removeAllowed(plugins, ids)
  const hadEntries = removeEntries(plugins, ids)
  if (!hadAllowed && !hadEntries) return false
  removeIdleSection(config)
  return true
}

/** Removes the `plugins` section if it is empty or only enables plug-ins, as they are without it. */
export function removeIdleSection(config: JsonObject): void {
  const { plugins } = config
  if (!isPlainObject(plugins)) return
  const left = Object.keys(plugins)
  if (!left.length || (left.length === 1 && plugins.enabled === true)) delete config.plugins
}

function removeAllowed(plugins: JsonObject, ids: readonly string[]): boolean {
  const { allow } = plugins
  if (!Array.isArray(allow)) return false
  const rest = allow.filter(id => !ids.includes(id))
  if (rest.length === allow.length) return false
  if (rest.length) plugins.allow = rest
  else delete plugins.allow
  return true
}

function removeEntries(plugins: JsonObject, ids: readonly string[]): boolean {
  const { entries } = plugins
  if (!isPlainObject(entries)) return false
  const present = ids.filter(id => Object.hasOwn(entries, id))
  for (const id of present) delete entries[id]
  if (present.length && !Object.keys(entries).length) delete plugins.entries
  return present.length > 0
}
