import { existsSync, mkdirSync } from "node:fs"
import { currentConfig } from "../config/config.ts"
import { findAgent } from "../config/find-agent.ts"
import { requireResponsiveDrive } from "../core/files/network-drives.ts"
import { realTarget } from "../core/files/real-path.ts"
import { expandPath } from "../core/paths.ts"
import { recordedFolder } from "./session-folders.ts"
import { parseSessionKey } from "./session-key.ts"
import { findSilent, isSilent } from "./unreachable-folders.ts"

const defaultWorkspace = "~/.brantlix/workspace"

/**
 * Each agent works in a folder of its own. The default one is the main agent's, and that of agents that are gone. It is
 * spelled as in the settings.
 */
function spelledWorkspace(agentId: string): string {
  const agent = findAgent(agentId)
  const own = agent?.workspace?.trim()
  if (own) return own
  if (agent && agentId !== "main") return `${defaultWorkspace}-${agent.id}`
  return currentConfig().agents?.defaults?.workspace?.trim() || defaultWorkspace
}

export const agentWorkspace = (agentId: string): string => expandPath(spelledWorkspace(agentId))!

/** Who answers where nobody else is named. */
export function defaultAgent(): string {
  const list = currentConfig().agents?.list ?? []
  return (list.find(agent => agent.default) ?? list[0])?.id.toLowerCase() ?? "main"
}

/** Where a run of this session works: the folder that the chat was opened in, else the agent's workspace. */
export function sessionFolder(sessionKey: string): string {
  return recordedFolder(sessionKey) ?? agentWorkspace(parseSessionKey(sessionKey).agentId)
}

/** For who can't wait until a drive answers. */
export function answeringFolder(sessionKey: string): string {
  const folder = sessionFolder(sessionKey)
  if (isSilent(folder)) throw new Error(`${folder} does not answer`)
  return folder
}

/** The folder of a session for a run that begins. */
export async function openSessionFolder(sessionKey: string): Promise<string> {
  const folder = sessionFolder(sessionKey)
  const workspace = agentWorkspace(parseSessionKey(sessionKey).agentId)
  // In the agent's own are its rules, wherever it works.
  for (const place of [folder, workspace]) await requireResponsiveDrive(place)
  // The agent's own is this program's to make.
  if (folder === workspace) mkdirSync(folder, { recursive: true })
  else requireFolder(folder)
  return folder
}

/** A missing one is not made anew: its user has moved or deleted it, and the agent would work beside the files. */
export function requireFolder(folder: string) {
  if (existsSync(folder)) return
  throw new Error(
    `The folder of this chat is gone: ${folder}. Put it back, or start a chat in another folder.`,
  )
}

const configuredAgents = () => ["main", ...(currentConfig().agents?.list?.map(agent => agent.id) ?? [])]

const agentFolders = () => [...new Set(configuredAgents().map(agentWorkspace))]

/** Those of all agents, each once, but for those on drives that are gone. */
export async function allWorkspaces(): Promise<string[]> {
  await findSilent(agentFolders())
  return agentFolders().filter(folder => !isSilent(folder))
}

/** How the settings spell the agents' folders, by their paths with and without links. */
export async function workspaceSpellings(): Promise<Map<string, string>> {
  await findSilent(agentFolders())
  const spelled = [...configuredAgents().map(spelledWorkspace), defaultWorkspace]
  return new Map(
    spelled.flatMap(spelling => {
      const folder = expandPath(spelling)!
      const paths = isSilent(folder) ? [folder] : [folder, realTarget(folder)]
      return paths.map((path): [string, string] => [path, spelling])
    }),
  )
}

export async function createWorkspaces() {
  for (const folder of await allWorkspaces()) mkdirSync(folder, { recursive: true })
}
