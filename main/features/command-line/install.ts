import { existsSync } from "node:fs"
import { sendToPage } from "../../core/host-api/send-to-page.ts"
import { logger } from "../../core/logger.ts"
import { getMainWindow } from "../../core/window/main-window.ts"
import { installCliLink, leadsToTessro, linkTo } from "./cli-link.ts"
import { generateCompletionCache, installShellCompletion } from "./completion.ts"
import { findCliWrapper, getUserCliLink } from "./paths.ts"
import { ensureUserBinOnPath } from "./shell-profile.ts"
import { ensureWindowsCliOnPath } from "./windows-path.ts"

/** Runs at every start of a packaged application, so that the command is always that of the running version. */
export async function installCommandLine(platform = process.platform): Promise<void> {
  await autoInstallCli(path => sendToPage(getMainWindow(), "brantlix:cli-installed", path), platform)
  generateCompletionCache()
  // A `brantlix` of the user's own has other commands.
  if (platform !== "win32" && (await leadsToTessro(getUserCliLink()))) installShellCompletion()
}

/** `onInstalled` is called for a new command, but not if a working one was only updated. */
export async function autoInstallCli(
  onInstalled: (path: string) => void,
  platform = process.platform,
): Promise<void> {
  if (platform === "win32") return addToWindowsPath()
  const path = getUserCliLink()
  if (existsSync(path) && (await leadsToTessro(path))) return refresh(path, platform)

  logger.info("Auto-installing brantlix CLI...")
  const result = await installCliLink(platform)
  if (!result.success) return logger.warn(`CLI auto-install failed: ${result.error}`)
  logger.info(`CLI auto-installed at ${result.path}`)
  await ensureUserBinOnPath()
  onInstalled(result.path)
}

async function refresh(path: string, platform: NodeJS.Platform): Promise<void> {
  const wrapper = findCliWrapper(platform)
  if (!wrapper) return
  try {
    await linkTo(wrapper, path)
    logger.debug(`Refreshed CLI symlink: ${path} -> ${wrapper}`)
  } catch {
    // The old link still works, or the next start replaces it.
  }
}

async function addToWindowsPath(): Promise<void> {
  try {
    if ((await ensureWindowsCliOnPath()) === "updated")
      logger.info("Added Windows CLI directory to user PATH.")
  } catch (error) {
    logger.warn("Failed to ensure Windows CLI is on PATH:", error)
  }
}
