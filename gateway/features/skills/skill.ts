import { readFileSync, realpathSync, statSync } from "node:fs"
import { basename, join } from "node:path"
import { isObject } from "../../config/parse-json.ts"
import { isRealPathInside } from "../../tools/paths.ts"
import { versionOf } from "../../tools/text-file.ts"
import { textTarget } from "../../tools/untrusted-text.ts"
import { describeBody, readFrontMatter } from "./front-matter.ts"
import type { SkillFolder } from "./skill-folders.ts"

/** What a skill's own file says about it. */
type Description = {
  /** The skill's key in the settings. */
  key: string
  slug?: string
  name: string
  description: string
  version?: string
  author?: string
  emoji?: string
  always: boolean
}

export type Skill = Description & { source: string; folder: string; file: string }

const maxFileBytes = 256_000

/** Cache by file. Each request to a model needs all skills, and their files seldom change. */
const cachedSkills = new Map<string, { version: string; skill?: Skill }>()

/** Returns undefined for a folder without a skill. */
export function readSkill(path: string, { source, folder: place }: SkillFolder): Skill | undefined {
  const file = join(path, "SKILL.md")
  const version = versionOf(file)
  if (!version) return undefined
  const entry = cachedSkills.get(file)
  if (entry?.version === version) return entry.skill
  const folder = realpathSync(path)
  // The application doesn't list links that lead elsewhere, so nobody could disable such a skill. And if the file is a
  // link to one with passwords, its first line would be the description, which each request contains.
  const target = isRealPathInside(folder, place) ? textTarget(file) : undefined
  const skill = target ? { ...readDescription(target, basename(folder)), source, folder, file } : undefined
  cachedSkills.set(file, { version, skill })
  return skill
}

const trimmedString = (value: unknown) => (typeof value === "string" && value.trim()) || undefined

function readDescription(file: string, folderName: string): Description {
  if (statSync(file).size > maxFileBytes) {
    const description = "Description unavailable (SKILL.md exceeds size limit)."
    return { key: folderName, name: folderName, description, always: false }
  }
  const text = readFileSync(file, "utf8").replace(/^\uFEFF/, "")
  const { fields, body } = readFrontMatter(text.replaceAll("\r\n", "\n"))
  const metadata = isObject(fields.metadata) ? fields.metadata.brantlix : undefined
  const { skillKey, emoji, always } = isObject(metadata) ? metadata : {}
  return {
    key: trimmedString(skillKey) ?? folderName,
    slug: trimmedString(fields.slug),
    name: trimmedString(fields.name) ?? folderName,
    description: trimmedString(fields.description) ?? describeBody(body),
    version: trimmedString(fields.version),
    author: trimmedString(fields.author),
    emoji: trimmedString(emoji),
    always: always === true,
  }
}
