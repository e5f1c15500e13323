import { randomUUID } from "node:crypto"
import { lstatSync, mkdirSync, renameSync } from "node:fs"
import { mkdir, readdir, rename } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { copyWhole } from "../../core/files/copy-whole.ts"
import { removeLeftover } from "../../core/files/remove-leftover.ts"
import { unusedPath } from "../../core/files/unused-path.ts"
import { logger } from "../../core/logger.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"
import { isOwnSkillFolder } from "./skill-metadata.ts"

/**
 * Installs a skill atomically: whenever the application ends, either the old or the new skill is there. `make` fills an
 * empty folder beside the target, and returns where in it the finished skill is. That must include the file about the
 * skill's origin.
 */
export async function installSkillFolder(
  target: string,
  make: (draft: string) => Promise<string>,
): Promise<void> {
  const [skillsDir, slug] = [dirname(target), basename(target)]
  mkdirSync(skillsDir, { recursive: true, mode: 0o700 })
  await finishInterruptedInstalls(skillsDir)
  const draft = join(skillsDir, temporaryName("install", slug))
  try {
    await mkdir(draft, { mode: 0o700 })
    const backup = swap(await make(draft), target)
    if (backup) await removeReplaced(backup, slug)
  } finally {
    await removeLeftover(draft)
  }
}

/**
 * Replaces the target, and returns the new path of the old skill. A folder can't be renamed over another, so the old
 * one is renamed first.
 */
function swap(finished: string, target: string): string | undefined {
  const old = lstatSync(target, { throwIfNoEntry: false })
  if (old?.isSymbolicLink()) throw new Error("Existing skill path is a symbolic link")
  const backup = join(dirname(target), temporaryName("backup", basename(target)))
  if (old) renameSync(target, backup)
  try {
    renameSync(finished, target)
  } catch (error) {
    if (old) renameSync(backup, target)
    throw error
  }
  return old && backup
}

/**
 * Removes a replaced skill. What the user or an agent wrote is moved to where the gateway also keeps the skills that it
 * replaces.
 */
async function removeReplaced(backup: string, slug: string): Promise<void> {
  try {
    if (await isOwnSkillFolder(backup)) {
      const kept = unusedPath(join(getBrantlixHome(), "skill-workshop", "previous", slug))
      await mkdir(dirname(kept), { recursive: true })
      // Copied only to another disk: somebody else's skill can have a sparse file, whose copy would fill the disk.
      const isMoved = await rename(backup, kept).then(
        () => true,
        () => false,
      )
      if (!isMoved) await copyWhole(backup, kept)
      logger.info(`The skill "${slug}" was replaced. The old one is in ${kept}`)
      if (isMoved) return
    }
    await discard(backup, slug)
  } catch (error) {
    logger.warn(`Failed to remove the replaced skill from ${backup}:`, error)
  }
}

/** Removes a skill permanently. It is renamed first: half removed, it would look like one that the user wrote. */
export async function removeSkill(path: string): Promise<void> {
  await finishInterruptedInstalls(dirname(path))
  await discard(path, basename(path))
}

/** Removes a skill after renaming it. If the application ends meanwhile, the next start removes the rest. */
async function discard(path: string, slug: string): Promise<void> {
  const leftover = join(dirname(path), temporaryName("install", slug))
  await rename(path, leftover)
  await removeLeftover(leftover)
}

const temporaryName = (kind: "install" | "backup", slug: string) => `.tessro-${kind}-${slug}-${randomUUID()}`
/**
 * Doesn't match `.tessro-backup-..-` and so on: among somebody else's skills, that could copy files and links of their
 * choice out of `previous`.
 */
const temporaryNamePattern = /^\.tessro-(install|backup)-([^.].*)-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/

const cleanUps = new Map<string, Promise<void>>()

/**
 * Completes or undoes the installs that were interrupted. Runs only once for each folder, before the first install:
 * later on, such a temporary folder belongs to an install that is in progress.
 */
export function finishInterruptedInstalls(skillsDir: string): Promise<void> {
  const work = cleanUps.get(skillsDir) ?? finishAll(skillsDir)
  cleanUps.set(skillsDir, work)
  return work
}

async function finishAll(skillsDir: string): Promise<void> {
  for (const name of await readdir(skillsDir).catch(() => [])) {
    const [, kind, slug] = temporaryNamePattern.exec(name) ?? []
    if (!slug) continue
    const [path, target] = [join(skillsDir, name), join(skillsDir, slug)]
    if (kind === "install") await removeLeftover(path)
    else if (lstatSync(target, { throwIfNoEntry: false })) await removeReplaced(path, slug)
    else {
      await rename(path, target).catch(error =>
        logger.warn(`Failed to restore the skill "${slug}" from ${path}:`, error),
      )
    }
  }
}
