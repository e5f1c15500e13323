import type { SkillConfig, SkillRecord, SkillSource } from "../../../common/skill-record.ts"

/** A skill in the gateway's response to "skills.status". */
export interface GatewaySkill {
  skillKey: string
  slug?: string
  name?: string
  description?: string
  disabled?: boolean
  emoji?: string
  version?: string
  author?: string
  config?: SkillConfig
  bundled?: boolean
  always?: boolean
  source?: string
  baseDir?: string
  filePath?: string
}

/**
 * Merges the gateway's entries into the list of the skills on disk, and adds the skills that only the gateway can find.
 */
export function mergeGatewaySkills(
  local: SkillRecord[],
  entries: readonly GatewaySkill[] | null | undefined,
): SkillRecord[] {
  if (!entries?.length) return local
  const skills = [...local]
  const positions = new Map<string, number>()
  const index = (keys: string[], position: number) => {
    for (const key of keys) positions.set(key, position)
  }
  for (const [position, skill] of skills.entries()) index(matchKeys(skill.id, skill), position)

  for (const entry of entries) {
    if (entry.bundled === true && !isSkillCreator(entry)) continue
    const keys = matchKeys(entry.skillKey, entry)
    const known = keys.map(key => positions.get(key)).find(position => position !== undefined)
    if (known === undefined && !isGatewaysOwn(entry)) continue
    const position = known ?? skills.length
    const merged = mergeEntry(entry, skills[position])
    skills[position] = merged
    index([...keys, ...matchKeys(merged.id, merged)], position)
  }
  return skills.sort(compareSkills)
}

/** Sorts enabled skills first, then core skills, then by name. */
export const compareSkills = (a: SkillRecord, b: SkillRecord) =>
  Number(b.enabled) - Number(a.enabled) || Number(b.isCore) - Number(a.isCore) || a.name.localeCompare(b.name)

const normal = (text: string | undefined) => text?.trim().toLowerCase() ?? ""

function matchKeys(id: string, { slug, name, baseDir }: Pick<GatewaySkill, "slug" | "name" | "baseDir">) {
  const folder = normal(baseDir).replaceAll("\\", "/").replace(/\/+$/, "")
  return [normal(id), normal(slug), normal(name), folder].filter(Boolean)
}

/** Whether this is the one skill that the page shows of those that ship with the gateway. */
const isSkillCreator = ({ skillKey, slug }: GatewaySkill) =>
  [skillKey, slug].some(key => normal(key) === "skill-creator")

/** Whether only the gateway can find the skill. */
const isGatewaysOwn = ({ source }: GatewaySkill) =>
  ["brantlix-plugin", "brantlix-extra"].includes(normal(source))

function mergeEntry(entry: GatewaySkill, record: SkillRecord | undefined): SkillRecord {
  return {
    id: entry.skillKey,
    slug: entry.slug || record?.slug || entry.skillKey,
    name: entry.name || record?.name || entry.skillKey,
    description: entry.description || record?.description || "",
    enabled: !entry.disabled,
    icon: entry.emoji || record?.icon || "📦",
    version: entry.version || record?.version,
    author: entry.author || record?.author,
    config: { ...record?.config, ...entry.config },
    isCore: (entry.bundled === true && entry.always === true) || (record?.isCore ?? false),
    isBundled: entry.bundled ?? record?.isBundled ?? false,
    source: (entry.source || record?.source) as SkillSource,
    baseDir: entry.baseDir || record?.baseDir || "",
    filePath: entry.filePath || record?.filePath || "",
    marketplace: record?.marketplace,
  }
}
