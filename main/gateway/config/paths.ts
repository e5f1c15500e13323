import { mkdirSync, realpathSync } from "node:fs"
import { homedir } from "node:os"
import { join, posix, resolve, win32 } from "node:path"
import { app } from "#shell"

const projectRoot = resolve(import.meta.dirname, "../../..")

export const getBrantlixHome = () => join(homedir(), ".brantlix")

export function getBrantlixStateDir(env = process.env): string {
  return pathFrom(env.BRANTLIX_STATE_DIR) ?? getBrantlixHome()
}

export function getBrantlixConfigPath(env = process.env): string {
  return pathFrom(env.BRANTLIX_CONFIG_PATH) ?? join(getBrantlixStateDir(env), "brantlix.json")
}

/**
 * Returns `BRANTLIX_STATE_DIR` and `BRANTLIX_CONFIG_PATH`, where they are set, as absolute paths: the gateway's
 * processes have another working directory, where a relative path would lead elsewhere.
 */
export function resolvedPathVariables(env = process.env): NodeJS.ProcessEnv {
  return {
    ...(env.BRANTLIX_STATE_DIR && { BRANTLIX_STATE_DIR: getBrantlixStateDir(env) }),
    ...(env.BRANTLIX_CONFIG_PATH && { BRANTLIX_CONFIG_PATH: getBrantlixConfigPath(env) }),
  }
}

export const getBrantlixConfigDir = () => resolve(getBrantlixConfigPath(), "..")

/**
 * Returns the path of the file for the application's own keys, which the gateway mustn't see. It stays in the state
 * directory even if `BRANTLIX_CONFIG_PATH` leads elsewhere.
 */
export const getPrivateConfigPath = () => join(getBrantlixStateDir(), "tessro-private-config.json")

/** The gateway reads its skills from the home folder, whatever the state directory is. */
export const getBrantlixSkillsDir = () => join(getBrantlixHome(), "skills")

export function getResourcesDir(): string {
  return join(app.isPackaged ? app.getResourcesPath() : projectRoot, "resources")
}

/** Returns the folder of the shipped Node binary and of tools such as uv. It may not exist. */
export function getResourceBinDir(): string {
  if (app.isPackaged) return join(app.getResourcesPath(), "bin")
  return join(projectRoot, "resources", "bin", `${process.platform}-${process.arch}`)
}

export function getBrantlixPackageDir(): string {
  return app.isPackaged
    ? join(app.getResourcesPath(), "brantlix")
    : join(projectRoot, "node_modules", "brantlix")
}

let packageRealDir: string | undefined

/** Cached, since each start of the gateway asks often, and the package doesn't move while the application runs. */
export function getBrantlixPackageRealDir(): string {
  const directory = getBrantlixPackageDir()
  try {
    packageRealDir ??= realpathSync(directory)
    return packageRealDir
  } catch {
    return directory
  }
}

export const getBrantlixEntryScript = () => join(getBrantlixPackageDir(), "brantlix.mjs")

/** Returns the folders of the plug-ins that ship with the gateway's package. */
export function getBundledExtensionDirs(): string[] {
  const directory = getBrantlixPackageRealDir()
  return [join(directory, "dist", "extensions"), join(directory, "extensions")]
}

/** Returns the user's desktops, where skills can lie, too. */
export function getDesktopDirs(env = process.env): string[] {
  const roots = env.OneDrive ? [homedir(), env.OneDrive] : [homedir()]
  return [...new Set(roots.map(root => join(root, "Desktop")))]
}

export function expandHomePath(path: string): string {
  return path.startsWith("~") ? homedir() + path.slice(1) : path
}

export const isAbsoluteAnyPlatform = (path: string) => posix.isAbsolute(path) || win32.isAbsolute(path)

/** Makes new folders accessible to the user alone, since they hold the token and keys. */
export function ensureDir(path: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 })
}

function pathFrom(variable: string | undefined): string | undefined {
  const path = variable?.trim()
  return path ? resolve(expandHomePath(path)) : undefined
}
