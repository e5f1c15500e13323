import { existsSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import type { InstalledSkill } from "../../../../common/host/skills.ts"
import { isPlainObject } from "../../../../common/plain-object.ts"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { isFileName } from "../../../core/files/is-file-name.ts"
import { logger } from "../../../core/logger.ts"
import { updateJsonFile } from "../../../gateway/config/json-files.ts"
import { getBrantlixHome, getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { listManagedSkills } from "../discovery/local-skills.ts"
import { removeSkillConfigs, updateSkillConfigs } from "../entries.ts"
import { removeSkill } from "../install-skill.ts"

export async function listInstalled(): Promise<InstalledSkill[]> {
  return (await listManagedSkills()).map(skill => ({
    slug: folderOf(skill),
    version: skill.marketplace?.installedVersion ?? "unknown",
    source: "brantlix-managed",
    baseDir: skill.baseDir,
  }))
}

/**
 * Removes the skill in `baseDir`, and its settings. Without `baseDir`, removes the skill whose folder has the name
 * `slug` or, failing that, the one with this slug or key of its own.
 */
export async function uninstall(slug: string, baseDir?: string): Promise<void> {
  if (!isFileName(slug)) throw new Error("Skill slug is invalid")
  const folder = managedFolder(slug)
  const isThere = !baseDir && existsSync(folder)
  const skills = await listManagedSkills()
  const skill = skills.find(skill => {
    if (baseDir) return skill.baseDir === baseDir
    return isThere ? folderOf(skill) === slug : skill.slug === slug || skill.id === slug
  })
  const path = isThere ? folder : skill && managedFolder(folderOf(skill))
  if (path) {
    logger.info(`Deleting skill directory: ${path}`)
    await removeSkill(path)
  }
  const wasLocked = await removeFromLock(slug)
  const others = skills.filter(other => other !== skill).map(({ id }) => id)
  const keys = [slug, skill?.id ?? slug].filter(key => !others.includes(key))
  const { removed } = await removeSkillConfigs(keys)
  if (!path && !wasLocked && !removed) throw new Error(`No skill called ${slug} is installed`)
  // A skill that ships with Tessro is installed again at the next start, but then stays disabled.
  if (skill?.isBundled) await updateSkillConfigs(keys.map(skillKey => ({ skillKey, enabled: false })))
}

/** Returns the key by which an installed skill is enabled and disabled. */
export async function skillKeyOf(slug: string): Promise<string> {
  return (await listManagedSkills()).find(skill => folderOf(skill) === slug)?.id ?? slug
}

const folderOf = ({ filePath }: SkillRecord) => basename(dirname(filePath))

export const managedFolder = (name: string) => join(getBrantlixSkillsDir(), name)

/**
 * Removes a skill from the file in which an earlier marketplace recorded its installs. Returns whether it was there.
 */
async function removeFromLock(slug: string): Promise<boolean> {
  const path = join(getBrantlixHome(), ".fennory", "lock.json")
  let wasLocked = false
  try {
    await updateJsonFile(path, lock => {
      if (!isPlainObject(lock.skills) || !Object.hasOwn(lock.skills, slug)) return undefined
      logger.info(`Removing ${slug} from lock.json`)
      delete lock.skills[slug]
      wasLocked = true
      return lock
    })
  } catch (error) {
    logger.warn("Failed to update Fennory lock file:", error)
  }
  return wasLocked
}
