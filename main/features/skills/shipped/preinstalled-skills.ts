/*
 * Copies shipped skills that are missing to the folder for skills, marks them as preinstalled and
 * enables those that ask for it. `installPreinstalledSkills` goes through the list in order, and
 * `install` handles one skill and reports whether it was added now. A skill that can't be copied
 * is logged and skipped.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import { logger } from "../../../core/logger.ts"
import { getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { copyTreeAsync } from "../../../gateway/plugins/files/copy-tree.ts"
import { enableNewSkills } from "../entries.ts"
import { installSkillFolder } from "../install-skill.ts"
import { readPreinstalledMarker, writePreinstalledMarker } from "../skill-metadata.ts"
import { disableUnavailableSearchSkill, type SearchSkillNeeds } from "./search-skill.ts"
import { findSourceRoot, readShippedSkills, readVersionLock, type ShippedSkill } from "./shipped-skills.ts"

/** Installs the skills that ship with Tessro. Those that exist already stay as they are, without updates. */
export async function installPreinstalledSkills(needs?: SearchSkillNeeds): Promise<void> {
  // Comes before the early returns, so it also happens when there is nothing to install.
  await disableUnavailableSearchSkill(needs)
  const shipped = await readShippedSkills()
  if (!shipped.length) return
  const root = findSourceRoot()
  if (!root) {
    logger.warn("Preinstalled skills source root not found; skipping preinstall.")
    return
  }
  const locked = await readVersionLock(root)
  const toEnable: string[] = []
  for (const skill of shipped) {
    // If the lock file says 1.2.0 and the manifest 1.1.0, the result is 1.2.0. The fallback
    // "unknown" matters, because a marker without a version is read as no marker, and the skill
    // would then pass for the user's own.
    const version = locked.get(skill.slug) ?? skill.version ?? "unknown"
    const isNew = await install(skill, version, join(root, skill.slug))
    // Skills that existed before are left out, so a user's choice to disable one isn't undone at
    // the next start.
    if (isNew && skill.autoEnable === true) toEnable.push(skill.slug)
  }
  await enableNewSkills(toEnable).catch(error =>
    logger.warn("Failed to auto-enable preinstalled skills:", error),
  )
}

/** Returns whether the skill is new. */
async function install({ slug }: ShippedSkill, version: string, source: string): Promise<boolean> {
  if (!existsSync(join(source, "SKILL.md"))) {
    logger.warn(`Preinstalled skill source missing SKILL.md, skipping: ${source}`)
    return false
  }
  const target = join(getBrantlixSkillsDir(), slug)
  if (existsSync(join(target, "SKILL.md"))) {
    // The marker only selects the log message. With or without it, the existing skill stays as it
    // is.
    const marker = await readPreinstalledMarker(target)
    if (!marker) logger.info(`Skipping user-managed skill: ${slug}`)
    else if (marker.version !== version) {
      logger.info(
        `Skipping preinstalled skill update for ${slug} (local marker version=${marker.version}, desired=${version})`,
      )
    }
    return false
  }
  try {
    await installSkillFolder(target, async draft => {
      await copyTreeAsync(source, draft)
      // Written after the copy, so that it replaces any marker that came with the source, and
      // while the skill is still a draft, so that it doesn't get installed unmarked.
      await writePreinstalledMarker(draft, slug, version)
      return draft
    })
    logger.info(`Installed preinstalled skill: ${slug} -> ${target}`)
    return true
  } catch (error) {
    logger.warn(`Failed to install preinstalled skill ${slug}:`, error)
    return false
  }
}
