import { realpath } from "node:fs/promises"
import { homedir } from "node:os"
import { dirname, join, resolve } from "node:path"
import type { SkillConfig, SkillRecord, SkillSource } from "../../../../common/skill-record.ts"
import { expandHomePath, getBrantlixSkillsDir, getDesktopDirs } from "../../../gateway/config/paths.ts"
import { getAgentsSnapshot } from "../../agents/read-snapshot.ts"
import { entryOf, getSkillEntries } from "../entries.ts"
import { getGatewaySkillsDir, keptGatewaySkills } from "../gateway-skills.ts"
import { readManifest, readOrigin, readPreinstalledMarker } from "../skill-metadata.ts"
import { collectSkills, type SkillsFolder } from "./collect-skills.ts"
import { folderNameOf, type SkillFolder } from "./find-skill-folders.ts"
import { readSkill } from "./read-skill.ts"

/** Lists all skills on the disk, for the skills page. */
export async function listLocalSkills(): Promise<SkillRecord[]> {
  const [{ agents }, entries] = await Promise.all([getAgentsSnapshot(), getSkillEntries()])
  const places = placesFor([...new Set(agents.map(({ workspace }) => resolve(expandHomePath(workspace))))])
  const rank = new Map(places.map(({ source }, index) => [source, index]))
  const skills = await collectSkills(
    places,
    (folder, source) => describe(folder, source, entries),
    ({ id }) => id,
  )
  return skills.sort(
    (a, b) =>
      Number(b.enabled) - Number(a.enabled) ||
      Number(b.isCore) - Number(a.isCore) ||
      rank.get(a.source)! - rank.get(b.source)! ||
      a.name.localeCompare(b.name),
  )
}

/**
 * Lists the skills in the gateway's own folder, including those that a skill of the same name in another place hides.
 */
export async function listManagedSkills(): Promise<SkillRecord[]> {
  const root = await realpath(getBrantlixSkillsDir()).catch(() => undefined)
  if (!root) return []
  const place = { source: "brantlix-managed" as const, root }
  const read = (folder: SkillFolder) => describe(folder, place.source, {})
  const skills = await collectSkills([place], read, ({ filePath }) => filePath)
  return skills.filter(({ filePath }) => dirname(filePath) !== root)
}

const placesFor = (workspaces: string[]): SkillsFolder<SkillSource>[] => [
  ...workspaces.map(folder => ({ source: "brantlix-workspace" as const, root: join(folder, "skills") })),
  ...workspaces.map(folder => ({
    source: "agents-skills-project" as const,
    root: join(folder, ".agents", "skills"),
  })),
  { source: "agents-skills-personal", root: join(homedir(), ".agents", "skills") },
  { source: "brantlix-managed", root: getBrantlixSkillsDir() },
  { source: "brantlix-bundled", root: getGatewaySkillsDir(), onlyNames: keptGatewaySkills },
  ...getDesktopDirs().map(root => ({ source: "external" as const, root })),
]

async function describe(
  folder: SkillFolder,
  source: SkillSource,
  entries: Record<string, SkillConfig>,
): Promise<SkillRecord> {
  const { baseDir, filePath } = folder
  const [text, origin, manifest, marker] = await Promise.all([
    readSkill(folder),
    readOrigin(baseDir),
    readManifest(baseDir),
    readPreinstalledMarker(baseDir),
  ])
  const config = { ...entryOf(entries, text.key) }
  const version = manifest?.version ?? text.version ?? origin?.installedVersion
  const slug = origin?.slug ?? manifest?.slug ?? marker?.slug ?? folderNameOf(folder)
  const isBundled = source === "brantlix-bundled" || marker !== undefined
  return {
    id: text.key,
    slug,
    name: text.name ?? folderNameOf(folder),
    description: text.description,
    enabled: config.enabled !== false,
    icon: text.emoji ?? (isBundled ? "🧩" : "📦"),
    version,
    author: manifest?.author ?? text.author,
    config,
    // Anyone can write "always" into a skill, and a core skill can't be disabled or removed.
    isCore: text.always && source === "brantlix-bundled",
    isBundled,
    source,
    baseDir,
    filePath,
    marketplace:
      origin || manifest
        ? {
            provider: origin?.provider ?? "manifest",
            slug,
            // A manifest often has an older version than the one under which the marketplace offers the skill.
            installedVersion: origin?.installedVersion ?? version,
            manifestPath: manifest?.path,
            originPath: origin?.path,
          }
        : undefined,
  }
}
