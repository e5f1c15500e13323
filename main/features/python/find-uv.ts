import { access, constants, link, readdir, stat } from "node:fs/promises"
import { delimiter, join } from "node:path"
import { app } from "#shell"
import { logger } from "../../core/logger.ts"
import { getResourceBinDir } from "../../gateway/config/paths.ts"

export const uvFileName = process.platform === "win32" ? "uv.exe" : "uv"

export interface UvBinary {
  /** A path, or "uv" for the one in `PATH`. */
  bin: string
  source: "bundled" | "path" | "bundled-fallback"
}

/**
 * Finds the program uv. A packaged application prefers the one that ships with it. In development, the one in `PATH`
 * comes first.
 */
export async function findUv(): Promise<UvBinary | undefined> {
  const candidates = listCandidates()
  const shipped = await findProgram(candidates)
  if (app.isPackaged) {
    if (shipped) return { bin: shipped, source: "bundled" }
    const places = candidates.join(", ")
    logger.warn(`Bundled uv binary not found in candidates: ${places}, falling back to system PATH`)
  }
  const searchPath = (process.env.PATH ?? "").split(delimiter).filter(Boolean)
  if (await findProgram(searchPath.map(folder => join(folder, uvFileName))))
    return { bin: "uv", source: "path" }
  return shipped ? { bin: shipped, source: "bundled-fallback" } : undefined
}

/**
 * After an update, takes over the uv that was installed into the folder of an earlier version. A hard link outlives
 * that folder.
 */
export async function keepInstalledUv(): Promise<void> {
  if (!app.isPackaged) return
  const binDir = getResourceBinDir()
  const versionsFolder = join(binDir, "../..")
  for (const version of await readdir(versionsFolder).catch(() => []))
    await link(join(versionsFolder, version, "bin", uvFileName), join(binDir, uvFileName)).catch(() => {})
}

/** Throws if uv is missing, with a message that explains the consequences. */
export async function ensureUvAvailable(): Promise<UvBinary> {
  const uv = await findUv()
  if (!uv) {
    throw new Error(
      // The paths can fill the page that shows the message, so the consequences come first.
      "uv is missing, and could not be fetched with pip (Debian, Ubuntu: python3-pip). " +
        "Chats work without it. Skills that need Python will work once uv is installed.\n" +
        `uv not found in system PATH and bundled binary missing. Checked: ${listCandidates().join(", ")}`,
    )
  }
  logger.info("uv is available and ready to use")
  return uv
}

function listCandidates(): string[] {
  const resources = app.getResourcesPath()
  const platform = `${process.platform}-${process.arch}`
  const folders = app.isPackaged
    ? [
        join(resources, "bin"),
        join(resources, "bin", platform),
        join(resources, "resources", "bin", platform),
        join(resources, "resources", "bin"),
      ]
    : [getResourceBinDir()]
  return folders.map(folder => join(folder, uvFileName))
}

async function findProgram(paths: string[]): Promise<string | undefined> {
  for (const path of paths) if (await isProgram(path)) return path
  return undefined
}

async function isProgram(path: string): Promise<boolean> {
  try {
    await access(path, constants.X_OK)
    return (await stat(path)).isFile()
  } catch {
    return false
  }
}
