import { basename, resolve } from "node:path"
import type { SkillConfig } from "../../../../common/skill-record.ts"
import type { Candidate } from "./quick-access.ts"

/** A skill as the running gateway reports it, which may be disabled, with only the fields that are used here. */
export interface RunningSkill {
  skillKey?: string
  slug?: string
  name?: string
  baseDir?: string
  disabled?: boolean
}

/** Returns a function that tests whether a skill is disabled, in the settings or according to the gateway. */
export function createDisabledTest(entries: Record<string, SkillConfig>, running: readonly RunningSkill[]) {
  const off = running.filter(({ disabled }) => disabled === true)
  const folders = new Set(off.map(({ baseDir }) => baseDir && resolve(baseDir)))
  const names = new Set([
    ...off.flatMap(({ skillKey, slug, name, baseDir }) =>
      [skillKey, slug, name, baseDir && basename(baseDir)].map(normal),
    ),
    ...Object.keys(entries)
      .filter(key => entries[key]?.enabled === false)
      .map(normal),
  ])
  return ({ key, skill }: Candidate) =>
    folders.has(resolve(skill.baseDir)) ||
    [key, skill.name, ...(skill.aliases ?? [])].some(name => names.has(normal(name)))
}

const normal = (name: unknown) => (typeof name === "string" && name.trim().toLowerCase()) || undefined
