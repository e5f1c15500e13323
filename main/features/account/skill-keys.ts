import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { fieldsOf } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { getBrantlixSkillsDir } from "../../gateway/config/paths.ts"
import { getPlatformApiKey } from "../../lumarix/key-store.ts"
import {
  managedNamesVariable,
  platformKeyVariable,
  userEnvironment,
} from "../../providers/user-environment.ts"
import { leadsToText } from "../agents/workspace-files/workspaces.ts"
import { allowedSkills } from "../skills/bundle/allowed-skills.ts"
import { getSkillEntries, updateSkillConfigs } from "../skills/entries.ts"

const isPlatformSkill = (name: string) => name.startsWith("lumarix-")

/** The skills that get the key as long as no installed skill is found to need it. */
const fallbackSkills = allowedSkills.filter(isPlatformSkill).slice(0, 10)

/**
 * Gives the platform's skills the current key, or removes it if the user has signed out. Returns whether that
 * succeeded.
 */
export async function distributePlatformApiKey(): Promise<boolean> {
  const discovered = await discoverPlatformSkills()
  return withConfigLock(async () => {
    const apiKey = getPlatformApiKey() ?? ""
    const entries = await getSkillEntries()
    // Skills that got the key earlier may have been removed since, or no longer need it.
    const slugs = new Set([
      ...discovered,
      ...Object.keys(entries).filter(slug => hasKey(slug, entries[slug])),
    ])
    const result = await updateSkillConfigs(
      [...slugs].map(skillKey => ({
        skillKey,
        apiKey,
        env: { ...entries[skillKey]?.env, [platformKeyVariable]: apiKey },
      })),
    )
    if (result.success) return true
    for (const slug of slugs) {
      logger.warn(`[skill-distribution] failed to write API key for "${slug}": ${result.error}`)
    }
    return false
  })
}

const hasKey = (slug: string, entry: unknown) =>
  isPlatformSkill(slug) && Object.hasOwn(fieldsOf(fieldsOf(entry).env), platformKeyVariable)

async function discoverPlatformSkills(): Promise<string[]> {
  const folder = getBrantlixSkillsDir()
  try {
    const names = (await readdir(folder)).filter(isPlatformSkill).sort()
    const texts = await Promise.all(names.map(name => readIfText(join(folder, name, "SKILL.md"))))
    const found = names.filter((_, index) => texts[index]!.includes(platformKeyVariable))
    return found.length ? found : fallbackSkills
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") {
      logger.warn(
        "[skill-distribution] failed to discover installed Lumarix skills; using fallback list",
        error,
      )
    }
    return fallbackSkills
  }
}

/** Returns "" for anything else: Tessro's start waits for this, and reading a stranger's named pipe would never end. */
const readIfText = async (path: string) =>
  (await leadsToText(path)) ? readFile(path, "utf8").catch(() => "") : ""

/**
 * Sets the key in this process's environment, which the gateway inherits. After a sign-out, the user's own values
 * return.
 */
export function syncPlatformApiKeyEnv(): void {
  const key = getPlatformApiKey()
  const { env } = process
  if (key) {
    env[platformKeyVariable] = key
    env[managedNamesVariable] = platformKeyVariable
    logger.info(`[skill-distribution] process.env updated for: ${platformKeyVariable}`)
    return
  }
  const names = env[managedNamesVariable]?.split(",").filter(Boolean) ?? []
  if (!names.length) return
  for (const name of [...names, managedNamesVariable]) {
    const own = userEnvironment[name]
    if (own === undefined) delete env[name]
    else env[name] = own
  }
  logger.info(`[skill-distribution] process.env cleared for: ${names.join(",")}`)
}
