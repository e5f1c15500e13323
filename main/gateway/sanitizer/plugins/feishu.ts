/*
 * Brings the allowlist and the entries of the feishu channel under one plug-in id, or removes all
 * its known ids if the channel isn't configured. The installed plug-in decides which id is kept,
 * with the first known one as the fallback.
 */
import { isDeepStrictEqual } from "node:util"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { listConfiguredChannels } from "../../config/channel-lists.ts"
import { findInstalledFeishuPluginId } from "../../plugins/catalog/installed-ids.ts"
import { feishuPluginIds } from "../../plugins/catalog/plugin-ids.ts"
import { disallow, type PluginRule, removeEntry } from "./settings.ts"

const knownIds = [...feishuPluginIds, "feishu"]

/** This channel's plug-in has had several ids. Merges the settings of all under the id of the installed one. */
export const mergeFeishuIds: PluginRule = (plugins, say, config) => {
  if (!listConfiguredChannels(config).includes("feishu")) return removeFeishu(plugins, say, config)
  const id = findInstalledFeishuPluginId() ?? feishuPluginIds[0]
  const others = knownIds.filter(known => known !== id)

  const { allow, entries } = plugins
  // Without a list none is created. Otherwise the id moves to the end, so `["feishu", "x"]`
  // becomes `["x", id]`, and a mere change of order is reported too.
  const normalized = allow && [...allow.filter(other => other !== id && !others.includes(other)), id]
  if (!isDeepStrictEqual(allow, normalized)) {
    plugins.allow = normalized
    say(`Normalized plugins.allow for feishu -> ${id}`)
  }

  // Later objects win in Object.assign, so the kept id comes last and overrides the others. The
  // merge is shallow: a nested object is replaced whole.
  const settings = [...others.toReversed(), id].map(known => entries[known]).filter(isPlainObject)
  entries[id] = Object.assign({}, ...settings, { enabled: true })
  for (const other of others) {
    if (removeEntry(plugins, other))
      say(`Removed legacy plugins.entries.${other} (${id} plugin is configured)`)
  }
}

const removeFeishu: PluginRule = (plugins, say) => {
  // Uses `filter` for its side effect on each id; `some` would stop after the first one removed.
  const dropped = knownIds.filter(id => disallow(plugins, id))
  if (dropped.length) say("Removed unconfigured feishu plugin from plugins.allow")
  for (const id of knownIds) {
    if (removeEntry(plugins, id)) say(`Removed unconfigured feishu plugin entry: ${id}`)
  }
}
