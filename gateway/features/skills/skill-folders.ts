import { homedir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { homePath } from "../../core/paths.ts"
import { loadedPlugins } from "../plugins/loaded.ts"

const bundled = fileURLToPath(new URL("../../skills", import.meta.url))

/** In each agent's workspace. */
export const workspaceSkills = { "brantlix-workspace": "skills", "agents-skills-project": ".agents/skills" }

export type Place = { source: string; folder: string }

/** Where skills lie. Of two with one key the first is taken. */
export const placesFor = (workspaces: string[]): Place[] => [
  ...Object.entries(workspaceSkills).flatMap(([source, name]) =>
    workspaces.map(folder => ({ source, folder: join(folder, name) })),
  ),
  { source: "agents-skills-personal", folder: join(homedir(), ".agents", "skills") },
  { source: "brantlix-managed", folder: homePath("skills") },
  { source: "brantlix-bundled", folder: bundled },
  ...loadedPlugins().map(({ folder }) => ({ source: "brantlix-plugin", folder: join(folder, "skills") })),
]
