import { accessSync, constants, statSync } from "node:fs"
import { delimiter, join } from "node:path"

const names = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"]

/** Finds the user's Chromium or Chrome: the path in `TESSRO_BROWSER`, or else the first one on the search path. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  if (env.TESSRO_BROWSER) return isProgram(env.TESSRO_BROWSER) ? env.TESSRO_BROWSER : undefined
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean)
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(isProgram)
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
