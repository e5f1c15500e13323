import { existsSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { parseJson } from "../../../core/parse-json.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { getResourcesDir } from "../../../gateway/config/paths.ts"

export interface ShippedSkill {
  slug: string
  version?: string
  /** Whether the skill is enabled as soon as it is installed. */
  autoEnable?: boolean
}

/** Returns the skills that ship with Tessro. */
export function readShippedSkills(): Promise<ShippedSkill[]> {
  const name = "preinstalled-manifest.json"
  const path = firstExisting(join(getResourcesDir(), "skills", name), resolve("resources", "skills", name))
  return readSkillList(path, "Failed to read preinstalled-skills manifest:")
}

/** Returns the folder that contains these skills, each in a folder of its own. */
export const findSourceRoot = () =>
  firstExisting(
    join(getResourcesDir(), "preinstalled-skills"),
    resolve("build", "preinstalled-skills"),
    join(dirname(process.argv[1] ?? ""), "..", "..", "build", "preinstalled-skills"),
  )

/** Returns the versions by slug. They take precedence over those of the manifest. */
export async function readVersionLock(root: string): Promise<Map<string, string>> {
  const path = firstExisting(join(root, ".preinstalled-lock.json"))
  const skills = await readSkillList(path, "Failed to read preinstalled-skills lock file:")
  return new Map(skills.flatMap(({ slug, version }) => (version ? [[slug, version]] : [])))
}

async function readSkillList(path: string | undefined, failure: string): Promise<ShippedSkill[]> {
  if (!path) return []
  try {
    const file = parseJson(await readFile(path, "utf8"))
    const skills = isPlainObject(file) && Array.isArray(file.skills) ? file.skills : []
    return skills.filter(isPlainObject).flatMap(readShippedSkill)
  } catch (error) {
    logger.warn(failure, error)
    return []
  }
}

function readShippedSkill({ slug, version, autoEnable }: JsonObject): ShippedSkill[] {
  const name = trimmedText(slug)
  return name ? [{ slug: name, version: trimmedText(version), autoEnable: autoEnable === true }] : []
}

const firstExisting = (...paths: string[]) => paths.find(path => existsSync(path))
