import { existsSync } from "node:fs"
import { mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { noSkillBundle, type PreinstalledUpdates } from "../../../../common/host/skills.ts"
import { logger } from "../../../core/logger.ts"
import { messageOf } from "../../../core/text-of.ts"
import { getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { copyTreeAsync } from "../../../gateway/plugins/files/copy-tree.ts"
import { skillBundleSetting } from "../endpoints.ts"
import { enableNewSkills } from "../entries.ts"
import { installSkillFolder } from "../install-skill.ts"
import { readPreinstalledMarker, writePreinstalledMarker } from "../skill-metadata.ts"
import { allowedSkills } from "./allowed-skills.ts"
import { branch, fetchBundle, findVersion, repository } from "./fetch-bundle.ts"

/** Installs the platform's own skills in their current version. Never rejects: errors are part of the result. */
export async function refreshPlatformSkillBundle(): Promise<PreinstalledUpdates> {
  const result: PreinstalledUpdates = { updated: [], skipped: [], failed: [] }
  const fail = (error: unknown) => result.failed.push({ slug: repository(), reason: messageOf(error) })
  // Not logged, since the page requests this at every start.
  if (!skillBundleSetting("owner") || !skillBundleSetting("sha256")) {
    fail(noSkillBundle)
    return result
  }
  let folder: string | undefined
  try {
    folder = await mkdtemp(join(tmpdir(), "tessro-skill-update-"))
    logger.info(`Fetching the built-in marketplace skills from GitHub: ${repository()}, branch ${branch}`)
    await fetchBundle(folder)
    await installAll(join(folder, "skills"), result)
  } catch (error) {
    logger.warn(`Failed to fetch ${repository()}, branch ${branch}: ${messageOf(error)}`)
    fail(error)
  } finally {
    if (folder) await removeStaging(folder)
  }
  return result
}

async function installAll(source: string, result: PreinstalledUpdates): Promise<void> {
  if (!existsSync(source)) {
    throw new Error(`The directory 'skills' was not found in ${repository()}, branch ${branch}`)
  }
  const entries = await readdir(source, { withFileTypes: true })
  const skills = entries.filter(entry => entry.isDirectory() && allowedSkills.includes(entry.name))
  if (!skills.length) {
    logger.info(`No skill directories were found in ${repository()}, branch ${branch}`)
    return
  }
  const version = await findVersion()
  const added: string[] = []
  for (const { name: slug } of skills) {
    if (!existsSync(join(source, slug, "SKILL.md"))) {
      result.skipped.push({ slug, reason: "no SKILL.md in source directory" })
      continue
    }
    const isNew = !existsSync(join(getBrantlixSkillsDir(), slug))
    try {
      const currentVersion = await install(slug, join(source, slug), version)
      result.updated.push({ slug, currentVersion, newVersion: version })
      if (isNew) added.push(slug)
    } catch (error) {
      logger.warn(`Failed to refresh marketplace skill ${slug} from GitHub:`, error)
      result.failed.push({ slug, reason: messageOf(error) })
    }
  }
  await enableNewSkills(added).catch(error =>
    logger.warn("Failed to auto-enable newly installed marketplace skills:", error),
  )
}

/** Returns the version that was installed before. */
async function install(slug: string, source: string, version: string): Promise<string> {
  const target = join(getBrantlixSkillsDir(), slug)
  const current = (await readPreinstalledMarker(target))?.version ?? "not-installed"
  await installSkillFolder(target, async draft => {
    await copyTreeAsync(source, draft)
    await writePreinstalledMarker(draft, slug, version)
    return draft
  })
  logger.info(`Refreshed marketplace skill from GitHub: ${slug} (${current} -> ${version})`)
  return current
}

const removeStaging = (folder: string) =>
  rm(folder, { recursive: true, force: true }).catch(error =>
    logger.warn("Failed to clean marketplace-skills staging dir:", error),
  )
