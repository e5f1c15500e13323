import { existsSync, rmSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"
import { logger } from "../../core/logger.ts"
import { type ProcessSystem, realSystem } from "./process-system.ts"

const label = "ai.brantlix.gateway"

/**
 * Removes the macOS service that an earlier installation of the gateway may have left: it would restart that gateway
 * again and again.
 */
export async function unloadLaunchdService(system: ProcessSystem = realSystem): Promise<void> {
  if (system.platform !== "darwin") return
  const uid = process.getuid?.()
  if (uid === undefined) return
  const target = `gui/${uid}/${label}`
  try {
    const isLoaded = await system.run("launchctl", ["print", target], 5000).then(
      () => true,
      () => false,
    )
    if (!isLoaded) return
    await bootOut(target, system)
    await system.delay(2000)
    removePropertyList()
  } catch (error) {
    logger.warn("Error while unloading launchctl gateway service:", error)
  }
}

async function bootOut(target: string, system: ProcessSystem): Promise<void> {
  logger.info(`Unloading launchctl service ${target} to prevent auto-respawn`)
  try {
    await system.run("launchctl", ["bootout", target], 10_000)
    logger.info("Successfully unloaded launchctl gateway service")
  } catch (error) {
    logger.warn(`Failed to bootout launchctl service: ${error instanceof Error ? error.message : error}`)
  }
}

function removePropertyList(): void {
  const path = join(homedir(), "Library", "LaunchAgents", `${label}.plist`)
  try {
    if (!existsSync(path)) return
    rmSync(path)
    logger.info(`Removed legacy launchd plist to prevent reload on next login: ${path}`)
  } catch {
    // Then the service is only unloaded once more after the next login.
  }
}
