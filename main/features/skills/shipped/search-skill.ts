import { execFile } from "node:child_process"
import { promisify } from "node:util"
import { logger } from "../../../core/logger.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { getSkillEntry, updateSkillConfig } from "../entries.ts"

export interface SearchSkillNeeds {
  env?: NodeJS.ProcessEnv
  commandAvailable?: (name: string) => Promise<boolean>
}

const skillKey = "tavily-search"

/**
 * Disables the skill for web searches if it has neither a key nor its command, since it would only fail. Returns
 * whether it was disabled now.
 */
export async function disableUnavailableSearchSkill({
  env = process.env,
  commandAvailable = isCommandOnPath,
}: SearchSkillNeeds = {}): Promise<boolean> {
  const entry = await getSkillEntry(skillKey)
  if (entry?.enabled !== true) return false
  const hasKey = [entry.apiKey, entry.env?.TAVILY_API_KEY, env.TAVILY_API_KEY].some(trimmedText)
  if (hasKey || (await commandAvailable("tvly"))) return false
  const { success } = await updateSkillConfig(skillKey, { enabled: false })
  if (success) logger.info("Disabled unavailable preinstalled Tavily search skill.")
  return success
}

async function isCommandOnPath(name: string): Promise<boolean> {
  const finder = process.platform === "win32" ? "where.exe" : "which"
  return promisify(execFile)(finder, [name], { timeout: 3000 }).then(
    () => true,
    () => false,
  )
}
