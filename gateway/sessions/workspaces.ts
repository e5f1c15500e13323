import { existsSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import { currentConfig } from "../config/config.ts"
import { findAgent } from "../config/find-agent.ts"
import { requireResponsiveDrive } from "../core/files/network-drives.ts"
import { realTarget } from "../core/files/real-path.ts"
import { expandPath, sharedSkills } from "../core/paths.ts"
import { recordedFolder } from "./session-folders.ts"
import { parseSessionKey } from "./session-key.ts"
import { checkResponsiveness, isUnresponsive } from "./unresponsive-folders.ts"

const defaultWorkspace = "~/.brantlix/workspace"

/** The names of the files in an agent's workspace that become part of its system prompt. */
export const instructionFileNames = ["AGENTS.md", "SOUL.md", "IDENTITY.md", "USER.md", "TOOLS.md"]

/**
 * Returns an agent's own folder, spelled as in the settings. The main agent has the default one, as have agents that no
 * longer exist.
 */
function configuredWorkspace(agentId: string): string {
  const agent = findAgent(agentId)
  const own = agent?.workspace?.trim()
  if (own) return own
  if (agent && agentId !== "main") return `${defaultWorkspace}-${agent.id}`
  return currentConfig().agents?.defaults?.workspace?.trim() || defaultWorkspace
}

export const agentWorkspace = (agentId: string): string => expandPath(configuredWorkspace(agentId))!

/** Returns the id of the agent that replies if no other is named. */
export function defaultAgent(): string {
  const list = currentConfig().agents?.list ?? []
  return (list.find(agent => agent.default) ?? list[0])?.id.toLowerCase() ?? "main"
}

/**
 * Returns the folder in which a session's runs work: the one in which the chat was opened, or the agent's workspace.
 */
export function sessionFolder(sessionKey: string): string {
  return recordedFolder(sessionKey) ?? agentWorkspace(parseSessionKey(sessionKey).agentId)
}

/** Returns a session's folder for callers that can't wait. Throws if its drive didn't respond when last checked. */
export function responsiveFolder(sessionKey: string): string {
  const folder = sessionFolder(sessionKey)
  if (isUnresponsive(folder)) throw new Error(`${folder} does not answer`)
  return folder
}

/** Returns a session's folder for a new run. Throws if it can't be used. */
export async function openSessionFolder(sessionKey: string): Promise<string> {
  const folder = sessionFolder(sessionKey)
  const workspace = agentWorkspace(parseSessionKey(sessionKey).agentId)
  // The agent's workspace contains its instructions and notes, wherever the run works. Each of them can be a link to
  // a network drive.
  const texts = [...instructionFileNames, "MEMORY.md", "memory"].map(name => join(workspace, name))
  const places = [folder, join(folder, "AGENTS.md"), workspace, ...texts]
  await Promise.all(places.map(place => requireResponsiveDrive(place)))
  // Teams keep skills on network drives. Without the drive, the run works without them.
  await checkResponsiveness(Object.values(sharedSkills()))
  // The gateway may only create the agent's own workspace.
  if (folder === workspace) mkdirSync(folder, { recursive: true })
  else requireFolder(folder)
  return folder
}

/**
 * Throws if a chat's folder is missing. It isn't created, since the user has moved or deleted it, and the agent would
 * work without the files.
 */
export function requireFolder(folder: string) {
  if (existsSync(folder)) return
  throw new Error(
    `The folder of this chat is gone: ${folder}. Put it back, or start a chat in another folder.`,
  )
}

const configuredAgents = () => ["main", ...(currentConfig().agents?.list?.map(agent => agent.id) ?? [])]

const workspacePaths = () => [...new Set(configuredAgents().map(agentWorkspace))]

/** Returns the workspaces of all agents, each once, except those on drives that don't respond. */
export async function allWorkspaces(): Promise<string[]> {
  await checkResponsiveness(workspacePaths())
  return workspacePaths().filter(folder => !isUnresponsive(folder))
}

/** Returns how the settings spell the workspaces, by path, both with and without resolved links. */
export async function workspaceSpellings(): Promise<Map<string, string>> {
  await checkResponsiveness(workspacePaths())
  const spelled = [...configuredAgents().map(configuredWorkspace), defaultWorkspace]
  return new Map(
    spelled.flatMap(spelling => {
      const folder = expandPath(spelling)!
      const paths = isUnresponsive(folder) ? [folder] : [folder, realTarget(folder)]
      return paths.map((path): [string, string] => [path, spelling])
    }),
  )
}

export async function createWorkspaces() {
  for (const folder of await allWorkspaces()) mkdirSync(folder, { recursive: true })
}
