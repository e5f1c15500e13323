import type { JsonObject } from "../../../core/plain-object.ts"
import type { Say } from "../rule.ts"

/** The section as the rules find it: its first one has removed what is of the wrong kind. */
export interface PluginSettings extends JsonObject {
  /** The ids that may be loaded. Absent when all may. */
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
