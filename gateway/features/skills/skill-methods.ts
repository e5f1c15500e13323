import { join } from "node:path"
import { editConfig, refreshConfig } from "../../config/config.ts"
import { isObject, parseObject } from "../../config/parse-json.ts"
import { sharedSkills } from "../../core/paths.ts"
import { type Params, textParam } from "../../server/methods.ts"
import { checkResponsiveness } from "../../sessions/unresponsive-folders.ts"
import { allWorkspaces } from "../../sessions/workspaces.ts"
import { replaceableText } from "../../tools/text-file.ts"
import { findSkills, isEnabled, skillSettings } from "./find-skills.ts"
import type { Skill } from "./skill.ts"

/** Returns the skills of all agents. */
export async function skillStatus() {
  refreshConfig()
  await checkResponsiveness(Object.values(sharedSkills()))
  return { skills: findSkills(await allWorkspaces()).map(statusOf) }
}

function statusOf(skill: Skill) {
  const { key, slug, name, description, emoji, always, source, folder, file } = skill
  const { apiKey, env, ...config } = skillSettings(skill) ?? {}
  return {
    skillKey: key,
    slug,
    name,
    description,
    disabled: !isEnabled(skill),
    emoji,
    version: skill.version,
    author: skill.author,
    ...manifestOf(folder),
    config,
    // Undefined for all others: the application knows which of them it has installed itself.
    bundled: source === "brantlix-bundled" || undefined,
    always,
    source,
    baseDir: folder,
    filePath: file,
  }
}

/** Reads the version and author of a skill from a marketplace, which has them in a separate file. */
function manifestOf(folder: string) {
  try {
    const { version, author } = parseObject(replaceableText(join(folder, "manifest.json")) ?? "{}")
    const texts = Object.entries({ version, author }).filter(([, text]) => typeof text === "string" && text)
    return Object.fromEntries(texts)
  } catch {
    return {}
  }
}

export function updateSkill(params: Params) {
  const skillKey = textParam(params, "skillKey")
  const { enabled } = params
  if (typeof enabled !== "boolean") throw new Error('invalid params: "enabled" must be true or false')
  editConfig(config => {
    const skills = isObject(config.skills) ? config.skills : {}
    const entries = isObject(skills.entries) ? skills.entries : {}
    const entry = isObject(entries[skillKey]) ? entries[skillKey] : {}
    return { ...config, skills: { ...skills, entries: { ...entries, [skillKey]: { ...entry, enabled } } } }
  })
  refreshConfig(true)
}
