import { readdir, realpath, rm } from "node:fs/promises"
import { homedir } from "node:os"
import { dirname, resolve } from "node:path"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { getBrantlixHome, getBrantlixStateDir } from "../../gateway/config/paths.ts"

interface Clearing {
  removed: boolean
  error?: string
}

/**
 * Removes a folder of Python versions. The user's environment can name any folder as that one, so a folder that
 * contains anything else is refused.
 */
export async function clearPythonDir(named: string): Promise<Clearing> {
  const folder = resolve(named)
  try {
    const real = await realPathOf(folder)
    if (!real) return { removed: false }
    const isNamedByUser = process.env.UV_PYTHON_INSTALL_DIR?.trim() === named
    if ((await isProtected(real)) || (isNamedByUser && (await hasOtherFiles(real)))) {
      throw new Error(
        `${folder} holds more than Python and was left as it is. Give UV_PYTHON_INSTALL_DIR a folder of its own.`,
      )
    }
    await rm(folder, { recursive: true, force: true, maxRetries: 3, retryDelay: 200 })
    logger.info(`Cleared uv Python install dir at ${folder}`)
    return { removed: true }
  } catch (error) {
    const message = messageOf(error)
    logger.warn(`Failed to clear uv Python install dir ${folder}: ${message}`)
    return { removed: false, error: message }
  }
}

async function isProtected(folder: string): Promise<boolean> {
  const isRoot = dirname(folder) === folder
  const protectedFolders = [homedir(), getBrantlixHome(), getBrantlixStateDir(), process.cwd()]
  const places = await Promise.all(
    protectedFolders.map(async path => (await realPathOf(path)) ?? resolve(path)),
  )
  return isRoot || places.some(place => isPathInside(place, folder))
}

const uvFileNames = /^((cpython|pypy|graalpy|pyodide)-.*|\.(lock|temp|cache|gitignore|DS_Store))$/

async function hasOtherFiles(folder: string): Promise<boolean> {
  const names = await readdir(folder).catch(() => [])
  return names.some(name => !uvFileNames.test(name))
}

/** Returns undefined if nothing is there. */
async function realPathOf(path: string): Promise<string | undefined> {
  try {
    return await realpath(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
}
