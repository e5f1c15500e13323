import { readdirSync } from "node:fs"
import { activeRuns } from "../agent/active-run.ts"
import { log } from "../core/log.ts"
import { statePath } from "../core/paths.ts"
import { readIndex, type SessionEntry } from "./index-file.ts"
import { recordedFolders } from "./session-folders.ts"
import { agentWorkspace, workspaceSpellings } from "./workspaces.ts"

/** Returns the sessions of all agents, the latest first. Reads no transcript. */
export async function listSessions() {
  const spellings = await orEmpty(workspaceSpellings)
  const folders = await orEmpty(recordedFolders)
  const running = new Set(activeRuns().map(run => run.sessionKey))
  return agentIds()
    .flatMap(agentId => {
      const entries = entriesOf(agentId).filter(([, entry]) => !entry.unlisted)
      // A chat that was never opened on the page has no folder of its own. A task's, for instance, works in the agent's
      // workspace.
      const workspace = agentWorkspace(agentId)
      return entries.map(([key, entry]) => {
        const folder = folders.get(key) ?? workspace
        // The page compares folders as text, so they are spelled as in the settings.
        return toListItem(key, entry, running.has(key), spellings.get(folder) ?? folder)
      })
    })
    .sort((one, other) => other.updatedAt - one.updatedAt)
}

function toListItem(key: string, entry: SessionEntry, hasActiveRun: boolean, workspacePath: string) {
  const { sessionId, updatedAt, label, displayName, derivedTitle, lastMessagePreview, thinkingLevel } = entry
  return {
    key,
    sessionId,
    updatedAt: updatedAt ?? 0,
    label,
    displayName,
    derivedTitle,
    lastMessagePreview,
    thinkingLevel,
    model: entry.modelOverride,
    hasActiveRun,
    // With a status that means "finished", the page would end a turn that is still running.
    status: hasActiveRun ? "running" : "idle",
    workspacePath,
  }
}

/** Returns an empty map on an error: a list without folders is better than none. */
async function orEmpty(
  readFolders: () => Map<string, string> | Promise<Map<string, string>>,
): Promise<Map<string, string>> {
  try {
    return await readFolders()
  } catch (error) {
    log.error(`The folders of the chats cannot be read: ${(error as Error).message}`)
    return new Map()
  }
}

function agentIds(): string[] {
  try {
    return readdirSync(statePath("agents"))
  } catch {
    return []
  }
}

/** Returns [] for a corrupt index, which must not hide the chats of the other agents. */
function entriesOf(agentId: string): [string, SessionEntry][] {
  try {
    return Object.entries(readIndex(agentId)).filter(([, entry]) => typeof entry === "object" && entry)
  } catch (error) {
    log.error((error as Error).message)
    return []
  }
}
