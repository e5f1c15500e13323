import { existsSync } from "node:fs"
import { readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { logger } from "../../../core/logger.ts"
import { getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { removeSkillConfigs } from "../entries.ts"
import { getGatewaySkillsDir, keptGatewaySkills } from "../gateway-skills.ts"

/** Removes the gateway's own skills and their settings, except for those that Tessro keeps. */
export async function trimBundledSkillsAndConfigs(root = getGatewaySkillsDir()): Promise<void> {
  const removed = await trimBundledSkills(root)
  // If the user has a skill of the same name, the settings under that name are those of the user's skill.
  const unused = removed.filter(slug => !hasSkillFile(join(getBrantlixSkillsDir(), slug)))
  const configs = await removeSkillConfigs(unused)
  if (!configs.success) {
    logger.warn(`Failed to prune stale bundled skill configs: ${configs.error || "unknown error"}`)
  }
  if (removed.length || configs.removed) {
    logger.info(
      `Trimmed bundled Brantlix skills: removed ${removed.length}, pruned configs ${configs.removed}, ` +
        `kept ${keptGatewaySkills.join(", ")}`,
    )
  }
}

async function trimBundledSkills(root: string): Promise<string[]> {
  if (!existsSync(root)) return []
  try {
    const entries = await readdir(root, { withFileTypes: true })
    const names = entries
      .filter(entry => entry.isDirectory() && !keptGatewaySkills.includes(entry.name))
      .map(({ name }) => name)
      .filter(name => hasSkillFile(join(root, name)))
    for (const name of names) await rm(join(root, name), { recursive: true })
    return names
  } catch (error) {
    logger.warn("Failed to trim bundled Brantlix skills:", error)
    return []
  }
}

const hasSkillFile = (folder: string) => existsSync(join(folder, "SKILL.md"))
