import { readdir } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import {
  expandHomePath,
  getBrantlixHome,
  getBrantlixSkillsDir,
  getBundledExtensionDirs,
  getDesktopDirs,
  getResourcesDir,
} from "../../../gateway/config/paths.ts"
import { getGatewaySkillsDir } from "../gateway-skills.ts"
import { collectSkills, type SkillsFolder } from "./collect-skills.ts"
import { folderNameOf, type SkillFolder } from "./find-skill-folders.ts"
import { readSkill } from "./read-skill.ts"

type Source = QuickAccessSkill["source"]

const labels: Record<Source, string> = {
  workspace: "Workspace",
  brantlix: "Brantlix",
  agents: ".agents",
  legacy: "Legacy",
  external: "External",
}
const order = Object.keys(labels)

/** A skill that the message field can offer, with the key of its settings. */
export interface Candidate {
  key: string
  skill: QuickAccessSkill
}

/** Finds the skills that the message field can offer in a workspace, including disabled ones. */
export async function findQuickAccessSkills(workspace?: string, agentDir?: string): Promise<Candidate[]> {
  const found = await collectSkills(await placesFor(workspace, agentDir), describe, ({ skill }) => skill.name)
  return found.sort(
    ({ skill: a }, { skill: b }) =>
      order.indexOf(a.source) - order.indexOf(b.source) || a.name.localeCompare(b.name),
  )
}

async function placesFor(workspace?: string, agentDir?: string): Promise<SkillsFolder<Source>[]> {
  const inWorkspace = (...parts: string[]) => (workspace ? [join(expandHomePath(workspace), ...parts)] : [])
  const inAgentDir = (...parts: string[]) => (agentDir ? [join(expandHomePath(agentDir), ...parts)] : [])
  const roots: Record<Source, string[]> = {
    workspace: [...inWorkspace("skill"), ...inWorkspace("skills")],
    brantlix: [getBrantlixSkillsDir()],
    agents: [
      ...inWorkspace(".agents", "skills"),
      ...inAgentDir("skills"),
      ...inAgentDir(".agents", "skills"),
      join(homedir(), ".agents", "skills"),
      join(getResourcesDir(), ".agents", "skills"),
    ],
    legacy: [getGatewaySkillsDir(), ...(await pluginSkillDirs())],
    external: getDesktopDirs(),
  }
  return order.flatMap(source => roots[source as Source].map(root => ({ source: source as Source, root })))
}

async function pluginSkillDirs(): Promise<string[]> {
  const parents = [join(getBrantlixHome(), "extensions"), ...getBundledExtensionDirs().toReversed()]
  const children = await Promise.all(
    parents.map(async parent => {
      const names = await readdir(parent).catch(() => [])
      return names.map(name => join(parent, name, "skills"))
    }),
  )
  return children.flat()
}

async function describe(folder: SkillFolder, source: Source): Promise<Candidate> {
  const { key, slug, name, description } = await readSkill(folder)
  const names = [slug, name, folderNameOf(folder)].filter(name => name !== undefined)
  // The user types it as "/name", which ends at the first whitespace.
  const typed = names.find(name => !/\s/.test(name)) ?? names[0]!.replace(/\s+/g, "-")
  const aliases = [...new Set(names)].filter(name => name !== typed)
  return {
    key,
    skill: {
      name: typed,
      ...(aliases.length && { aliases }),
      description,
      source,
      sourceLabel: labels[source],
      manifestPath: folder.filePath,
      baseDir: folder.baseDir,
    },
  }
}
