import { basename, join } from "node:path"
import { quoteFile } from "../../agent/quote-file.ts"
import type { RunScene } from "../feature.ts"
import { entryOf, skillsOf } from "./find-skills.ts"
import type { Skill } from "./skill.ts"

const longestLine = 1000

/** The agent reads a skill when it needs it: only what it is for stands in every request. */
export function listSkills(run: RunScene): string {
  const lines = skillsOf(run).map(({ name, description, file }) => {
    const about = `${name}: ${description}`.replace(/\s+/g, " ").slice(0, longestLine)
    return `- ${about} (${file})`
  })
  if (!lines.length) return ""
  return `Skills. When one fits what is asked, read its file first and follow it:\n${lines.join("\n")}`
}

/** The skill that a message names in its first words, `/skill weekly-report …`. */
export function chosenSkill(prompt: string, run: RunScene): string {
  const words = /^\s*\/skill\s+(.*)/is.exec(prompt)?.[1]
  if (!words) return ""
  const skills = skillsOf(run)
  const skill = skills.find(skill => isFileNamed(skill, words)) ?? longestNamed(skills, words.toLowerCase())
  if (!skill) return ""
  return `The user chose the skill "${skill.name}" for this message. Follow it:\n${quoteFile(skill.file)}`
}

/** The application tells the file too, below the question: the words of that could go on as another skill's name. */
const isFileNamed = ({ file, folder }: Skill, words: string) =>
  [file, join(folder, "SKILL.md")].some(path => words.includes(`\nSkill manifest: ${path}\n`))

function longestNamed(skills: Skill[], words: string): Skill | undefined {
  const [best] = skills
    .map(skill => ({ skill, length: lengthOfName(skill, words) }))
    .filter(({ length }) => length > 0)
    .sort((one, other) => other.length - one.length)
  return best?.skill
}

/** How much of the words is a name of this skill: names can have blanks, and one can begin another. */
function lengthOfName({ key, slug, name, folder }: Skill, words: string): number {
  const names = [key, slug, name, basename(folder)].map(name => name?.toLowerCase())
  const fitting = names.filter(
    name => name && words.startsWith(name) && /^(\s|$)/.test(words.slice(name.length)),
  )
  return Math.max(0, ...fitting.map(name => name!.length))
}

export const skillEnvironment = (run: RunScene): Record<string, string> =>
  Object.assign({}, ...skillsOf(run).map(skill => entryOf(skill)?.env))
