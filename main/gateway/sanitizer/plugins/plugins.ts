/*
 * Repairs the `plugins` section by passing it through a list of rules that all change the same
 * object. Values of the wrong type are removed first, so the rules can rely on the shape of
 * PluginSettings, and sections left empty are removed at the end.
 */
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { removeIdleSection } from "../../plugins/catalog/registrations.ts"
import type { Rule } from "../rule.ts"
import { removeAcpxInstall, removeAcpxProgram } from "./acpx.ts"
import { rebuildAllowList } from "./allow-list.ts"
import { mergeFeishuIds } from "./feishu.ts"
import { removeOldMiniMax, removeOldQqBot, removeQwenPortal, renameWeCom } from "./former-plugins.ts"
import type { PluginRule, PluginSettings } from "./settings.ts"

/**
 * The order matters: rebuildAllowList comes last because it judges ids by the entries that the
 * others have left.
 */
const rules: PluginRule[] = [
  removeOldMiniMax,
  removeAcpxProgram,
  removeAcpxInstall,
  mergeFeishuIds,
  renameWeCom,
  removeOldQqBot,
  removeQwenPortal,
  rebuildAllowList,
]

export const repairPlugins: Rule = async (config, say) => {
  const plugins = removeMistypedValues(config.plugins as JsonObject)
  // Awaited one at a time, since each rule works on the result of the one before.
  for (const rule of rules) await rule(plugins, say, config)
  removeEmptySections(config, plugins)
}

function removeMistypedValues(plugins: JsonObject): PluginSettings {
  if (Array.isArray(plugins.allow)) plugins.allow = plugins.allow.filter(id => typeof id === "string")
  else delete plugins.allow
  if (!isPlainObject(plugins.entries)) plugins.entries = {}
  return plugins as PluginSettings
}

function removeEmptySections(config: JsonObject, plugins: Partial<PluginSettings>): void {
  // An empty list goes, and an absent one lets all plug-ins load.
  if (!plugins.allow?.length) delete plugins.allow
  if (!Object.keys(plugins.entries ?? {}).length) delete plugins.entries
  removeIdleSection(config)
}
