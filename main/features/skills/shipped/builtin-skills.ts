/*
 * Copies the listed skills from the gateway's plug-ins to the folder for skills, one after the
 * other. A skill that is already there stays unchanged, and one that is missing at its source or
 * fails to install is logged without holding up the rest.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import { logger } from "../../../core/logger.ts"
import { getBrantlixPackageDir, getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { copyTreeAsync } from "../../../gateway/plugins/files/copy-tree.ts"
import { installSkillFolder } from "../install-skill.ts"

/** Skills that are copied from the gateway's plug-ins. At the moment, no plug-in has one. */
const builtinSkills: readonly { slug: string; sourceExtension: string }[] = []

export async function installBuiltinSkills(): Promise<void> {
  for (const { slug, sourceExtension } of builtinSkills) {
    const target = join(getBrantlixSkillsDir(), slug)
    // The file decides, not the folder: a folder without SKILL.md counts as not installed.
    if (existsSync(join(target, "SKILL.md"))) continue
    const source = join(getBrantlixPackageDir(), "extensions", sourceExtension, "skills", slug)
    if (!existsSync(join(source, "SKILL.md"))) {
      logger.warn(`Built-in skill source not found, skipping: ${source}`)
      continue
    }
    try {
      // The callback fills the draft folder and returns it, and leaves `target` to
      // `installSkillFolder`.
      await installSkillFolder(target, async draft => {
        await copyTreeAsync(source, draft)
        return draft
      })
      logger.info(`Installed built-in skill: ${slug} -> ${target}`)
    } catch (error) {
      logger.warn(`Failed to install built-in skill ${slug}:`, error)
    }
  }
}
