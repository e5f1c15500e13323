import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { sharedSkills } from "../../core/paths.ts"
import { loadedPlugins } from "../plugins/loaded-plugins.ts"

const bundled = fileURLToPath(new URL("../../skills", import.meta.url))

/** Folders in each agent's workspace, by source. */
export const workspaceSkills = { "brantlix-workspace": "skills", "agents-skills-project": ".agents/skills" }

export type SkillFolder = { source: string; folder: string }

/** Returns the folders that can contain skills. If two skills have the same key, the first one counts. */
export const skillFolders = (workspaces: string[]): SkillFolder[] => [
  ...Object.entries(workspaceSkills).flatMap(([source, name]) =>
    workspaces.map(folder => ({ source, folder: join(folder, name) })),
  ),
  ...Object.entries(sharedSkills()).map(([source, folder]) => ({ source, folder })),
  { source: "brantlix-bundled", folder: bundled },
  ...loadedPlugins().map(({ folder }) => ({ source: "brantlix-plugin", folder: join(folder, "skills") })),
]
