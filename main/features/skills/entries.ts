import type { SkillConfigUpdate } from "../../../common/host/skills.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import type { SkillConfig } from "../../../common/skill-record.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { readGatewayConfigRaw, updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { setAt } from "../../gateway/config/object-path.ts"

/** Returns the user's settings of each skill, by the skill's key. */
export async function getSkillEntries(): Promise<Record<string, SkillConfig>> {
  return entriesIn(await readGatewayConfigRaw()) as Record<string, SkillConfig>
}

/**
 * Returns a skill's settings. Only own properties count: a skill can be called "constructor", which every object has.
 */
export function entryOf(entries: JsonObject, key: string): SkillConfig | undefined {
  const entry = Object.hasOwn(entries, key) ? entries[key] : undefined
  return isPlainObject(entry) ? entry : undefined
}

export const getSkillEntry = async (key: string) => entryOf(await getSkillEntries(), key)

export type SkillConfigResult = { success: true } | { success: false; error: string }

export async function updateSkillConfigs(updates: SkillConfigUpdate[]): Promise<SkillConfigResult> {
  try {
    await updateGatewayConfigRaw(config => changeEntries(config, updates))
    return { success: true }
  } catch (error) {
    logger.error("Failed to update skill config:", error)
    return { success: false, error: messageOf(error) }
  }
}

export const updateSkillConfig = (skillKey: string, update: Omit<SkillConfigUpdate, "skillKey">) =>
  updateSkillConfigs([{ ...update, skillKey }])

/**
 * Enables skills that Tessro itself has just installed. Those that the user disabled or removed earlier stay disabled.
 */
export async function enableNewSkills(skillKeys: string[]): Promise<void> {
  if (!skillKeys.length) return
  await updateGatewayConfigRaw(config => {
    const isOff = (key: string) => entryOf(entriesIn(config), key)?.enabled === false
    const updates = skillKeys.filter(key => !isOff(key)).map(skillKey => ({ skillKey, enabled: true }))
    if (!updates.length) return false
    changeEntries(config, updates)
  })
}

/** Removes the settings of skills. `removed` is the number of these skills that had any. */
export async function removeSkillConfigs(
  skillKeys: string[],
): Promise<{ success: true; removed: number } | { success: false; removed: 0; error: string }> {
  try {
    let removed = 0
    await updateGatewayConfigRaw(config => {
      const entries = entriesIn(config)
      const known = new Set(skillKeys.map(key => key.trim()).filter(key => Object.hasOwn(entries, key)))
      removed = known.size
      if (!removed) return false
      for (const key of known) delete entries[key]
      dropEmpty(config)
    })
    return { success: true, removed }
  } catch (error) {
    logger.error("Failed to remove skill configs:", error)
    return { success: false, removed: 0, error: messageOf(error) }
  }
}

/** Nothing calls this yet. For the removal of a single skill's settings. */
export const removeSkillConfig = (skillKey: string) => removeSkillConfigs([skillKey])

function entriesIn({ skills }: JsonObject): JsonObject {
  return isPlainObject(skills) && isPlainObject(skills.entries) ? skills.entries : {}
}

function changeEntries(config: JsonObject, updates: SkillConfigUpdate[]): void {
  const entries = entriesIn(config)
  for (const { skillKey, ...update } of updates) {
    const key = skillKey.trim()
    if (!key) continue
    const entry = applyUpdate(entryOf(entries, key) ?? {}, update)
    if (hasSettings(entry)) entries[key] = entry
    else delete entries[key]
  }
  setAt(config, "skills.entries", entries)
  dropEmpty(config)
}

function applyUpdate(
  entry: SkillConfig,
  { enabled, apiKey, env }: Omit<SkillConfigUpdate, "skillKey">,
): SkillConfig {
  const next = { ...entry }
  if (enabled !== undefined) next.enabled = enabled
  if (apiKey !== undefined) next.apiKey = apiKey.trim()
  if (env) {
    const variables = Object.entries(env).map(([name, value]) => [name.trim(), value.trim()] as const)
    next.env = Object.fromEntries(variables.filter(([name, value]) => name && value))
  }
  if (!next.apiKey) delete next.apiKey
  if (!hasVariables(next.env)) delete next.env
  return next
}

const hasVariables = (env: unknown) => isPlainObject(env) && Object.keys(env).length > 0

const hasSettings = ({ enabled, apiKey, env }: SkillConfig) =>
  typeof enabled === "boolean" || (typeof apiKey === "string" && apiKey.trim() !== "") || hasVariables(env)

function dropEmpty(config: JsonObject): void {
  const { skills } = config
  if (!isPlainObject(skills)) return
  if (isPlainObject(skills.entries) && !Object.keys(skills.entries).length) delete skills.entries
  if (!Object.keys(skills).length) delete config.skills
}
