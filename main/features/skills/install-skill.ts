import { randomUUID } from "node:crypto"
import { lstatSync, mkdirSync, renameSync } from "node:fs"
import { cp, mkdir, readdir, rename, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { freeName } from "../../core/files/free-name.ts"
import { logger } from "../../core/logger.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"
import { isOwnSkillFolder } from "./skill-metadata.ts"

/**
 * Puts a skill in its place, whole: at whatever moment the application ends, the old one or the new one is there.
 * `make` gets an empty folder beside the place. It answers where in it the finished skill lies, its mark included.
 */
export async function placeSkill(target: string, make: (draft: string) => Promise<string>): Promise<void> {
  const [skillsDir, slug] = [dirname(target), basename(target)]
  mkdirSync(skillsDir, { recursive: true, mode: 0o700 })
  await finishInterruptedInstalls(skillsDir)
  const draft = join(skillsDir, temporaryName("install", slug))
  try {
    await mkdir(draft, { mode: 0o700 })
    const backup = swap(await make(draft), target)
    if (backup) await putAway(backup, slug)
  } finally {
    await removeLeftover(draft)
  }
}

/** Answers where the old skill lies now. A folder can't be renamed over another, so it steps aside. */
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

/** What the user or an agent wrote is kept, where the gateway keeps the skills that it replaces too. */
async function putAway(backup: string, slug: string): Promise<void> {
  try {
    if (await isOwnSkillFolder(backup)) {
      const kept = freeName(join(getBrantlixHome(), "skill-workshop", "previous", slug))
      await cp(backup, kept, { recursive: true, verbatimSymlinks: true })
      logger.info(`The skill "${slug}" was replaced. As it was before it lies in ${kept}`)
    }
    await discard(backup, slug)
  } catch (error) {
    logger.warn(`The replaced skill stays in ${backup}:`, error)
  }
}

/** Removes a skill for good. Half removed, it would look like one that the user wrote. */
export async function removeSkill(path: string): Promise<void> {
  await finishInterruptedInstalls(dirname(path))
  await discard(path, basename(path))
}

/** What is left when the application ends meanwhile goes at the next start. */
async function discard(path: string, slug: string): Promise<void> {
  const leftover = join(dirname(path), temporaryName("install", slug))
  await rename(path, leftover)
  await removeLeftover(leftover)
}

async function removeLeftover(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch(error =>
    logger.warn(`${path} is of no use any more, but cannot be removed:`, error),
  )
}

const temporaryName = (kind: "install" | "backup", slug: string) => `.tessro-${kind}-${slug}-${randomUUID()}`
const temporary = /^\.tessro-(install|backup)-(.+)-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/

const finished = new Map<string, Promise<void>>()

/** Once in each run, before the first install: later such folders belong to one that is under way. */
export function finishInterruptedInstalls(skillsDir: string): Promise<void> {
  const work = finished.get(skillsDir) ?? finishAll(skillsDir)
  finished.set(skillsDir, work)
  return work
}

async function finishAll(skillsDir: string): Promise<void> {
  for (const name of await readdir(skillsDir).catch(() => [])) {
    const [, kind, slug] = temporary.exec(name) ?? []
    if (!slug) continue
    const [path, target] = [join(skillsDir, name), join(skillsDir, slug)]
    if (kind === "install") await removeLeftover(path)
    else if (lstatSync(target, { throwIfNoEntry: false })) await putAway(path, slug)
    else {
      await rename(path, target).catch(error =>
        logger.warn(`The skill "${slug}" lies in ${path} and can't go back to its place:`, error),
      )
    }
  }
}
