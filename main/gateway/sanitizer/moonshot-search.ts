import { isPlainObject } from "../../../common/plain-object.ts"
import { applyMoonshotWebSearch } from "../../providers/gateway-files/moonshot-search.ts"
import { valueAt } from "../config/object-path.ts"
import { getBrantlixConfigPath } from "../config/paths.ts"
import { backUpFile } from "../config/quarantine-config.ts"
import type { Rule } from "./rule.ts"

/**
 * Moves the settings of this vendor's web search to the plug-in that has replaced it, and which takes its key from the
 * provider.
 */
export const moveMoonshotSearch: Rule = async (config, say) => {
  const older = valueAt(config, "tools.web.search.kimi")
  const hasProvider = valueAt(config, "models.providers.moonshot") !== undefined
  if (older === undefined) {
    const search = valueAt(config, "plugins.entries.moonshot.config.webSearch")
    if (hasProvider && isPlainObject(search)) delete search.apiKey
    return
  }
  const hasKey = isPlainObject(older) && "apiKey" in older
  // Otherwise the user's only copy of the key would be lost.
  if (hasKey && !hasProvider) await backUpFile(getBrantlixConfigPath())
  applyMoonshotWebSearch(config, "moonshot")
  say('Migrated legacy "tools.web.search.kimi" to "plugins.entries.moonshot.config.webSearch"')
  say(
    hasKey
      ? 'Removing stale key "tools.web.search.kimi.apiKey" from brantlix.json'
      : 'Removing legacy key "tools.web.search.kimi" from brantlix.json',
  )
}
