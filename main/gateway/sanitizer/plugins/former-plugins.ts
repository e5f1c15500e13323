/*
 * Clears away or renames plug-ins that have been replaced or discontinued, in the allowlist, the
 * entries or both. The rules edit the shared section in place and report only what they found, so
 * they do nothing on a configuration that is already clean.
 */
import { isPlainObject } from "../../../../common/plain-object.ts"
import { valueAt } from "../../config/object-path.ts"
import { resolveMiniMaxPluginIds } from "../../plugins/catalog/auth-plugins.ts"
import { disallow, type PluginRule, removeEntry } from "./settings.ts"

/** Newer gateways have a single plug-in that replaces two. */
export const removeOldMiniMax: PluginRule = (plugins, say) => {
  const { mergedPlugin, stalePluginIds } = resolveMiniMaxPluginIds()
  // Without the merged plug-in the two older ones are still needed, so they stay.
  if (!mergedPlugin) return
  for (const id of stalePluginIds) {
    if (disallow(plugins, id)) say(`Removed stale MiniMax plugin from plugins.allow: ${id}`)
    if (removeEntry(plugins, id)) say(`Removed stale MiniMax plugin from plugins.entries: ${id}`)
  }
}

export const renameWeCom: PluginRule = (plugins, say) => {
  // The default only serves the lookup: an absent list isn't created.
  const { allow = [], entries } = plugins
  const older = "wecom-brantlix-plugin"
  const change = `${older} → wecom`
  const index = allow.indexOf(older)
  if (index >= 0) {
    // Keeps the position in the list: `["a", older]` becomes `["a", "wecom"]`. If `wecom` is
    // already listed, the older id is just removed.
    allow.splice(index, 1, ...(allow.includes("wecom") ? [] : ["wecom"]))
    say(`Migrated plugins.allow: ${change}`)
  }
  if (!Object.hasOwn(entries, older)) return
  // Existing `wecom` settings win as a whole; nothing is merged into them from the older entry.
  entries.wecom ??= entries[older]
  delete entries[older]
  say(`Migrated plugins.entries: ${change}`)
}

export const removeOldQqBot: PluginRule = (plugins, say) => {
  const id = "brantlix-qqbot"
  // While this entry exists, rebuildAllowList would count the id as present and keep it in the
  // allowlist.
  if (removeEntry(plugins, id)) say(`Removed legacy channel plugin from plugins.entries: ${id}`)
}

/** Removes a sign-in that its provider has discontinued. */
export const removeQwenPortal: PluginRule = (plugins, say, config) => {
  const plugin = "qwen-portal-auth"
  if (disallow(plugins, plugin)) say(`Removed deprecated plugin from plugins.allow: ${plugin}`)
  if (removeEntry(plugins, plugin)) say(`Removed deprecated plugin from plugins.entries: ${plugin}`)

  const provider = "qwen-portal"
  // The provider has another id than its plug-in and is removed even if the plug-in was never
  // listed.
  for (const [place, name] of [
    ["models.providers", "provider"],
    ["auth.profiles", "auth profile"],
  ] as const) {
    const holder = valueAt(config, place)
    if (!isPlainObject(holder) || !(provider in holder)) continue
    delete holder[provider]
    say(`Removed deprecated ${name}: ${provider}`)
  }
}
