import { basename, join } from "node:path"
import { quoteFile } from "../../agent/quote-file.ts"
import type { RunContext } from "../feature.ts"
import { skillSettings, skillsOf } from "./find-skills.ts"
import type { Skill } from "./skill.ts"

const maxLineLength = 1000

/**
 * Returns the names and descriptions of all skills for the system prompt. The agent reads a skill's file when it needs
 * it.
 */
export function listSkills(run: RunContext): string {
  const lines = skillsOf(run).map(({ name, description, file }) => {
    const about = `${name}: ${description}`.replace(/\s+/g, " ").slice(0, maxLineLength)
    return `- ${about} (${file})`
  })
  if (!lines.length) return ""
  return `Skills. When one fits what is asked, read its file first and follow it:\n${lines.join("\n")}`
}

/**
 * Returns an instruction for the skill that a message names in its first words, such as `/skill weekly-report …`, or ""
 * if it names none.
 */
export function chosenSkillInstruction(prompt: string, run: RunContext): string {
  const words = /^\s*\/skill\s+(.*)/is.exec(prompt)?.[1]
  if (!words) return ""
  const skills = skillsOf(run)
  const skill =
    skills.find(skill => isFileNamed(skill, words)) ?? findByLongestName(skills, words.toLowerCase())
  if (!skill) return ""
  return `The user chose the skill "${skill.name}" for this message. Follow it:\n${quoteFile(skill.file)}`
}

/**
 * Whether the application names this skill's file below the message. It takes precedence, since the message can begin
 * with words that continue the name to that of another skill.
 */
const isFileNamed = ({ file, folder }: Skill, words: string) =>
  [file, join(folder, "SKILL.md")].some(path => words.includes(`\nSkill manifest: ${path}\n`))

function findByLongestName(skills: Skill[], words: string): Skill | undefined {
  const [best] = skills
    .map(skill => ({ skill, length: matchedNameLength(skill, words) }))
    .filter(({ length }) => length > 0)
    .sort((one, other) => other.length - one.length)
  return best?.skill
}

/**
 * Returns how many characters at the beginning of a text are a name of this skill. Names can contain spaces, and one
 * can begin with another.
 */
function matchedNameLength({ key, slug, name, folder }: Skill, words: string): number {
  const names = [key, slug, name, basename(folder)].map(name => name?.toLowerCase())
  const fitting = names.filter(
    name => name && words.startsWith(name) && /^(\s|$)/.test(words.slice(name.length)),
  )
  return Math.max(0, ...fitting.map(name => name!.length))
}

export const skillEnvironment = (run: RunContext): Record<string, string> =>
  Object.assign({}, ...skillsOf(run).map(skill => skillSettings(skill)?.env))
