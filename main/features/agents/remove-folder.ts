import { join, resolve } from "node:path"
import type { JsonObject } from "../../../common/plain-object.ts"
import { isSafeId } from "../../chat/sessions/session-key.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { isDriveResponsive } from "../../core/files/network-drives.ts"
import { removeLeftover } from "../../core/files/remove-leftover.ts"
import { logger } from "../../core/logger.ts"
import { trimmedText } from "../../core/text-of.ts"
import { managedWorkspaceOf } from "../../gateway/config/agent-folders.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { readJsonObject } from "../../gateway/config/json-files.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import {
  expandHomePath,
  getBrantlixConfigPath,
  getBrantlixHome,
  getBrantlixSkillsDir,
} from "../../gateway/config/paths.ts"
import { canonicalPathKey } from "../../gateway/plugins/files/real-path.ts"
import { type AgentEntry, agentDirOf, listAgentEntries, mainAgentId, workspaceOf } from "./agent-entries.ts"

/**
 * Removes a deleted agent's workspace if the application created it for that agent. A folder of the user's own stays.
 */
export async function removeAgentWorkspace(entry: AgentEntry): Promise<void> {
  const agentId = entry.id
  if (agentId === mainAgentId) return
  const workspace = workspaceOf(entry, {})
  const workspaceDir = resolve(expandHomePath(workspace))
  if (!isSafeId(agentId) || workspaceDir !== managedWorkspaceOf(agentId)) {
    logger.warn("Skipping agent workspace deletion for unmanaged path", { agentId, workspace })
    return
  }
  await removeUnusedFolder(workspaceDir).catch(error =>
    logger.warn("Failed to remove agent workspace directory", { agentId, workspaceDir, error }),
  )
}

/** Removes a folder, unless an agent uses it according to the current configuration. */
export function removeUnusedFolder(folder: string): Promise<void> {
  return withConfigLock(async () => {
    // Throws if the file is corrupt: then it is unknown which folders are in use.
    const config = await readJsonObject(getBrantlixConfigPath())
    const root = canonicalPathKey(folder)
    for (const used of foldersInUse(config)) {
      // A network drive that doesn't respond would freeze the whole application here.
      const place = (await isDriveResponsive(used)) ? canonicalPathKey(used) : used
      if (!isPathInside(place, root)) continue
      logger.info("Kept a folder of a deleted agent that is in use", { folder })
      return
    }
    await removeLeftover(folder)
  })
}

/** Includes the folders of the user's notes and skills, which can be links into an agent's workspace. */
function foldersInUse(config: JsonObject): string[] {
  const ofAgents = listAgentEntries(config).flatMap(entry => [workspaceOf(entry, config), agentDirOf(entry)])
  const common = trimmedText(valueAt(config, "agents.defaults.workspace")) ?? []
  const ofUser = [join(getBrantlixHome(), "knowledge"), getBrantlixSkillsDir()]
  return ofAgents.concat(common, ofUser).map(path => resolve(expandHomePath(path)))
}
