import { existsSync } from "node:fs"
import { join } from "node:path"
import { app } from "#shell"

/** Returns the command that ships with the application, or null in a clone. */
export function findCliWrapper(platform = process.platform): string | null {
  if (!app.isPackaged) return null
  const path = join(app.getResourcesPath(), "cli", platform === "win32" ? "brantlix.cmd" : "brantlix")
  return existsSync(path) ? path : null
}

export const getUserCliLink = () => join(app.getPath("home"), ".local/bin/brantlix")
