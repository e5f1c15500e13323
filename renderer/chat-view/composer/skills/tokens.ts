import type { QuickAccessSkill } from "../../../../common/skill-record.ts"

/** A skill that is named in a draft: "/name" and two blanks. */
interface SkillToken {
  name: string
  start: number
  /** Behind the two blanks. */
  end: number
}

/** No token begins within a word, a path or an address: "and/or", "src/a.ts", "https://…", "// note". */
const token = / {2}(?<=(?<![\w.~:/])\/([^\s/]\S*) {2})/g

export const tokenText = (name: string) => `/${name}  `

export const findTokens = (text: string): SkillToken[] =>
  [...text.matchAll(token)].map(match => {
    const name = match[1]!
    const end = match.index + 2
    return { name, start: end - tokenText(name).length, end }
  })

const plain = (name: string) => name.trim().toLowerCase()

export const hasName = ({ name, aliases = [] }: QuickAccessSkill, searched: string) =>
  [name, ...aliases].some(one => plain(one) === plain(searched))

/** Another skill's own name comes before an alias. */
export const findSkill = (skills: readonly QuickAccessSkill[], name: string) =>
  skills.find(skill => plain(skill.name) === plain(name)) ?? skills.find(skill => hasName(skill, name))

/** The text as it was typed, but for the tokens of these skills. */
export function withoutSkill(text: string, ...skills: QuickAccessSkill[]): string {
  const rest = findTokens(text)
    .filter(({ name }) => skills.some(skill => hasName(skill, name)))
    .reduceRight((rest, { start, end }) => rest.slice(0, start) + rest.slice(end), text)
  // The first line may be indented.
  return rest.replace(/^\s*\n/, "").trimEnd()
}
