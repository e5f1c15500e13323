import type { JsonObject } from "../../../../common/plain-object.ts"
import type { Say } from "../rule.ts"

/** The `plugins` section of the configuration. Values of the wrong type are removed before the rules run. */
export interface PluginSettings extends JsonObject {
  /** The ids of the plug-ins that may be loaded. If it is absent, all may. */
  allow?: string[]
  entries: JsonObject
}

export type PluginRule = (plugins: PluginSettings, say: Say, config: JsonObject) => unknown

export function disallow({ allow }: PluginSettings, id: string): boolean {
  const index = allow?.indexOf(id) ?? -1
  if (index >= 0) allow!.splice(index, 1)
  return index >= 0
}

export function removeEntry({ entries }: PluginSettings, id: string): boolean {
  const isThere = Object.hasOwn(entries, id)
  delete entries[id]
  return isThere
}
