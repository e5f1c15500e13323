import type { QuickAccessSkill } from "../../../../common/skill-record.ts"

/** The name of a skill in a draft: "/name" and two spaces. */
interface SkillToken {
  name: string
  start: number
  /** The position after the two spaces. */
  end: number
}

/**
 * Finds "/report  " in "(/report  )", but nothing within a word, a path or a URL: "and/or", "src/a.ts", "https://…",
 * "// note". Begins with the spaces, which is fast even in megabytes of pasted data.
 */
const token = / {2}(?<=(?<![\w.~:/])\/([^\s/]\S*) {2})/g

export const tokenText = (name: string) => `/${name}  `

export const findTokens = (text: string): SkillToken[] =>
  [...text.matchAll(token)].map(match => {
    const name = match[1]!
    const end = match.index + 2
    return { name, start: end - tokenText(name).length, end }
  })

const normalizeName = (name: string) => name.trim().toLowerCase()

export const hasName = ({ name, aliases = [] }: QuickAccessSkill, searched: string) =>
  [name, ...aliases].some(one => normalizeName(one) === normalizeName(searched))

/** Returns the skill with this name, or else one with this alias. */
export const findSkill = (skills: readonly QuickAccessSkill[], name: string) =>
  skills.find(skill => normalizeName(skill.name) === normalizeName(name)) ??
  skills.find(skill => hasName(skill, name))

/** Removes the tokens of these skills. The rest of the text stays as it was typed. */
export function withoutSkill(text: string, ...skills: QuickAccessSkill[]): string {
  const rest = findTokens(text)
    .filter(({ name }) => skills.some(skill => hasName(skill, name)))
    .reduceRight((rest, { start, end }) => rest.slice(0, start) + rest.slice(end), text)
  // Removes empty lines only, since the first line may be indented.
  return rest.replace(/^\s*\n/, "").trimEnd()
}
