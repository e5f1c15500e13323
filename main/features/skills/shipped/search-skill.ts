import { execFile } from "node:child_process"
import { promisify } from "node:util"
import { logger } from "../../../core/logger.ts"
import { isPlainObject } from "../../../core/plain-object.ts"
import { updateGatewayConfigRaw } from "../../../gateway/config/gateway-config.ts"
import { valueAt } from "../../../gateway/config/object-path.ts"
import { entryOf } from "../entries.ts"
import { textIn } from "../marks.ts"

export interface SearchSkillNeeds {
  env?: NodeJS.ProcessEnv
  commandAvailable?: (name: string) => Promise<boolean>
}

/** Without a key and without its command the skill for web searches would only fail. Answers whether it was on. */
export async function disableUnavailableSearchSkill({
  env = process.env,
  commandAvailable = isCommandOnPath,
}: SearchSkillNeeds = {}): Promise<boolean> {
  let isDisabled = false
  try {
    await updateGatewayConfigRaw(async config => {
      const entries = valueAt(config, "skills.entries")
      const entry = isPlainObject(entries) ? entryOf(entries, "tavily-search") : undefined
      if (entry?.enabled !== true) return false
      const hasKey = [entry.apiKey, entry.env?.TAVILY_API_KEY, env.TAVILY_API_KEY].some(textIn)
      if (hasKey || (await commandAvailable("tvly"))) return false
      entry.enabled = false
      isDisabled = true
    })
  } catch (error) {
    logger.warn("Failed to look whether the search skill can work:", error)
    return false
  }
  if (isDisabled) logger.info("Disabled unavailable preinstalled Tavily search skill.")
  return isDisabled
}

async function isCommandOnPath(name: string): Promise<boolean> {
  const finder = process.platform === "win32" ? "where.exe" : "which"
  return promisify(execFile)(finder, [name], { timeout: 3000 }).then(
    () => true,
    () => false,
  )
}
