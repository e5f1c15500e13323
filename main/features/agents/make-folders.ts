import { existsSync } from "node:fs"
import { copyFile, mkdir, readdir, realpath, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import type { JsonObject } from "../../../common/plain-object.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { logger } from "../../core/logger.ts"
import { managedWorkspaceOf, runtimeDirOf } from "../../gateway/config/agent-folders.ts"
import { expandHomePath } from "../../gateway/config/paths.ts"
import { type AgentEntry, agentDirOf, listAgentEntries, mainAgentId, workspaceOf } from "./agent-entries.ts"
import { seedWorkspaceIdentity } from "./workspace-files/identity.ts"
import { leadsToText } from "./workspace-files/workspaces.ts"

const inheritedFiles = [
  "AGENTS.md",
  "SOUL.md",
  "TOOLS.md",
  "USER.md",
  "IDENTITY.md",
  "HEARTBEAT.md",
  "BOOT.md",
]
/** Guests in messengers are told what these say. */
const publicFiles = ["AGENTS.md", "SOUL.md", "IDENTITY.md"]
/** These can tell about the user or their machine, as can the agent's notes in the folder `memory`. */
const privateFiles = ["USER.md", "TOOLS.md", "MEMORY.md", "DREAMS.md"]
const credentialFiles = ["auth-profiles.json", "models.json"]

/**
 * Creates a new agent's folders: its workspace, and those of its chats and keys. It gets copies of the main agent's
 * keys.
 */
export async function makeFolders(
  entry: AgentEntry,
  config: JsonObject,
  inheritWorkspace: boolean,
): Promise<void> {
  const main = listAgentEntries(config).find(({ id }) => id === mainAgentId) ?? { id: mainAgentId }
  const workspace = expandHomePath(workspaceOf(entry, config))
  const agentDir = expandHomePath(agentDirOf(entry))
  for (const folder of [workspace, agentDir, join(runtimeDirOf(entry.id), "sessions")]) {
    await mkdir(folder, { recursive: true, mode: 0o700 })
  }
  if (inheritWorkspace) await copyFiles(inheritedFiles, expandHomePath(workspaceOf(main, config)), workspace)
  await seedWorkspaceIdentity(workspace, { createDir: true })
  await copyFiles(credentialFiles, expandHomePath(agentDirOf(main)), agentDir)
}

async function copyFiles(names: string[], from: string, to: string): Promise<void> {
  // The folder and each of its files can be a link to another drive.
  for (const name of ["", ...names, ...privateFiles, "memory"]) await requireResponsiveDrive(join(from, name))
  for (const name of names) {
    const path = join(from, name)
    if (!existsSync(path)) continue
    // A copy of a private key would pass for instructions, which each request to a model contains.
    if (name.endsWith(".md") && !(await leadsToText(path))) continue
    if (publicFiles.includes(name) && !(await isInstruction(path))) continue
    await copyFile(path, join(to, name))
  }
}

/**
 * Whether a public file is no link to the user's or the agent's notes. The gateway tells guests nothing behind such a
 * link, but couldn't recognise a copy (`gateway/agent/guest-instructions.ts`).
 */
async function isInstruction(path: string): Promise<boolean> {
  const folder = dirname(path)
  const target = await realpath(path)
  const notes = await readdir(join(folder, "memory")).catch(() => [])
  for (const name of [...privateFiles, "memory", ...notes.map(note => join("memory", note))]) {
    const place = await realpath(join(folder, name)).catch(() => undefined)
    if (place && isPathInside(target, place)) return false
  }
  // yadm adds to the end of a name (`SOUL.md##default`), and Nix's Home Manager to its start (`…-hm_SOUL.md`).
  const name = basename(target).replace(/##.*$/, "").toLowerCase()
  // Notes in another folder, or `user.md`.
  if (privateFiles.some(file => name.includes(file.toLowerCase()))) return false
  if (name.endsWith(basename(path).toLowerCase())) return true
  // In the workspace or among dotfiles, `AGENTS.md` can be a link to the `CLAUDE.md` beside it.
  return target === (await realpath(join(dirname(target), basename(path))).catch(() => undefined))
}

/** Removes the folders of an agent whose creation has failed. */
export async function removeFolders(id: string): Promise<void> {
  for (const folder of [runtimeDirOf(id), managedWorkspaceOf(id)]) {
    await rm(folder, { recursive: true, force: true }).catch(error =>
      logger.warn("Failed to remove the folder of an agent that was not created", { folder, error }),
    )
  }
}
