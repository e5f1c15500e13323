import { type Dirent, existsSync, lstatSync, readdirSync, realpathSync, rmSync } from "node:fs"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { isOnNetworkDrive } from "../../../core/files/network-drives.ts"
import { logger } from "../../../core/logger.ts"
import { getBrantlixHome, getBrantlixSkillsDir } from "../../config/paths.ts"
import { addResults, type CleanupResult } from "./cleanup-result.ts"

/** Removes links that lead out of the gateway's skill folders, since the gateway rejects such skills. */
export function cleanStraySkillSymlinks(): CleanupResult {
  const workspace = join(getBrantlixHome(), "workspace")
  return addResults([
    removeEscapedSkillSymlinks(getBrantlixSkillsDir(), join(homedir(), ".agents", "skills")),
    removeEscapedSkillSymlinks(join(workspace, "skills"), join(workspace, ".agents", "skills")),
  ])
}

/** `agentsDir` is where such links mostly lead. It is only logged. */
function removeEscapedSkillSymlinks(skillsDir: string, agentsDir: string): CleanupResult {
  const result: CleanupResult = { removed: [], examined: 0, failed: 0 }
  // A network drive that doesn't respond would freeze the application.
  if (isOnNetworkDrive(skillsDir) || !existsSync(skillsDir)) return result
  // In somebody else's workspace, it can be a link to the user's home folder, whose own links would be removed.
  if (skillsDir !== getBrantlixSkillsDir() && lstatSync(skillsDir).isSymbolicLink()) return result
  let entries: Dirent[]
  try {
    entries = readdirSync(skillsDir, { withFileTypes: true })
  } catch (error) {
    logger.warn(`[skills-cleanup] Failed to list ${skillsDir}:`, error)
    return { ...result, failed: 1 }
  }

  const root = realpathSync(skillsDir)
  for (const { name } of entries.filter(entry => entry.isSymbolicLink())) {
    const path = join(skillsDir, name)
    result.examined++
    // A broken link may only wait for a disk to be connected.
    if (isOnNetworkDrive(path) || !existsSync(path) || isPathInside(realpathSync(path), root)) continue
    try {
      rmSync(path)
      result.removed.push(name)
    } catch (error) {
      logger.warn(`[skills-cleanup] Failed to remove ${path}:`, error)
      result.failed++
    }
  }
  report(result, skillsDir, root, agentsDir)
  return result
}

function report({ removed, examined }: CleanupResult, skillsDir: string, root: string, agentsDir: string) {
  if (removed.length) {
    logger.info(
      `[skills-cleanup] Removed ${removed.length} stray skill symlink(s) under ${skillsDir} that escaped managed ` +
        `root ${root} (workaround for brantlix/brantlix#59219): ${removed.join(", ")}`,
    )
  } else if (examined) {
    logger.debug(
      `[skills-cleanup] Examined ${examined} symlink(s) under ${skillsDir}; none escaped managed root ` +
        `(agents context: ${resolve(agentsDir)})`,
    )
  }
}
