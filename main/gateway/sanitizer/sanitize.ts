import { isDeepStrictEqual } from "node:util"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { applyEach } from "../config/apply-each.ts"
import { updateGatewayConfigRaw } from "../config/gateway-config.ts"
import { CorruptFileError, fileExists } from "../config/json-files.ts"
import { getBrantlixConfigPath } from "../config/paths.ts"
import { addChannelPlugins, repairChannels } from "./channels.ts"
import { enableRestart, movePrivateKeys, removeSkillSwitches } from "./misplaced-keys.ts"
import { moveMoonshotSearch } from "./moonshot-search.ts"
import { dropStalePluginPaths } from "./plugin-paths.ts"
import { repairPlugins } from "./plugins/plugins.ts"
import { fillTokenLimits, pinAgentRuntimes } from "./provider-entries.ts"
import type { Rule } from "./rule.ts"
import { disableExecApprovals } from "./tool-policies.ts"

const rulesFor = (config: JsonObject): Rule[] => [
  movePrivateKeys,
  removeSkillSwitches,
  dropStalePluginPaths,
  enableRestart,
  moveMoonshotSearch,
  disableExecApprovals,
  // Not if `plugins` is a list of folders. Tested before all rules: `moveMoonshotSearch` may turn the list into an
  // object, which stays as it is until the next launch.
  ...(isPlainObject(config.plugins) ? [repairPlugins] : []),
  repairChannels,
  pinAgentRuntimes,
  fillTokenLimits,
  addChannelPlugins,
]

/**
 * Before each launch, changes the gateway's configuration into what this gateway accepts and the application relies on.
 * Leaves a missing or corrupt file alone.
 */
export async function sanitizeGatewayConfig(): Promise<void> {
  if (!(await fileExists(getBrantlixConfigPath()))) {
    print("brantlix.json does not exist yet, skipping sanitization")
    return
  }
  let lines: string[] = []
  let hasChanged = false
  try {
    await updateGatewayConfigRaw(async config => {
      lines = []
      const before = structuredClone(config)
      const say = (line: string) => lines.push(line)
      await applyEach(
        config,
        rulesFor(config).map(rule => () => rule(config, say)),
      )
      // Rules may undo each other's changes, so only the result counts.
      hasChanged = !isDeepStrictEqual(config, before)
      return hasChanged
    })
  } catch (error) {
    if (!(error instanceof CorruptFileError)) throw error
    print("brantlix.json could not be parsed, skipping sanitization to preserve data")
    return
  }
  if (hasChanged) for (const line of [...lines, "brantlix.json sanitized successfully"]) print(line)
}

/** Prints to the console only. The log file doesn't get these lines. */
const print = (line: string) => console.log(`[sanitize] ${line}`)
