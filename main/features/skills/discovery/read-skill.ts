import { readFile } from "node:fs/promises"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { leadsToText } from "../../agents/workspace-files/workspaces.ts"
import { describeBody, readFrontMatter } from "../front-matter.ts"
import { folderNameOf, type SkillFolder } from "./find-skill-folders.ts"

const maxFileBytes = 256_000

/** What a skill's `SKILL.md` says about it. */
export interface SkillText {
  /** The key of the skill's settings. */
  key: string
  slug?: string
  name?: string
  description: string
  version?: string
  author?: string
  emoji?: string
  always: boolean
}

/** By path. The menu of the message field requests all skills each time it opens, and their files seldom change. */
const cache = new Map<string, { state: string; text: SkillText }>()

export async function readSkill(folder: SkillFolder): Promise<SkillText> {
  const { filePath, state } = folder
  const entry = cache.get(filePath)
  if (entry?.state === state) return entry.text
  const text = await readText(folder)
  cache.set(filePath, { state, text })
  return text
}

async function readText(folder: SkillFolder): Promise<SkillText> {
  if (folder.size > maxFileBytes) {
    const description = "Description unavailable (SKILL.md exceeds size limit)."
    return { key: folderNameOf(folder), description, always: false }
  }
  // Among somebody else's skills, it can be a link to a file with passwords, whose first line would be the description.
  // A prompt with the skill contains that.
  if (!(await leadsToText(folder.filePath))) throw new Error("it is a link to something other than a text")
  const { fields, body } = readFrontMatter(await readFile(folder.filePath, "utf8"))
  const metadata = isPlainObject(fields.metadata) ? fields.metadata.brantlix : undefined
  const { skillKey, emoji, always } = isPlainObject(metadata) ? metadata : {}
  return {
    key: trimmedText(skillKey) ?? folderNameOf(folder),
    slug: trimmedText(fields.slug),
    name: trimmedText(fields.name),
    description: trimmedText(fields.description) ?? describeBody(body),
    version: trimmedText(fields.version),
    author: trimmedText(fields.author),
    emoji: trimmedText(emoji),
    always: always === true,
  }
}
