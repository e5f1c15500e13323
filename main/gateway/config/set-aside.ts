import { constants, copyFile, readFile, rename } from "node:fs/promises"
import { logger } from "../../core/logger.ts"
import { DamagedFileError, fileExists, readJsonObject } from "./json-files.ts"

const ending = ".tessro-corrupt"

/** Renames a file that holds no JSON object, so that a new one can be written in its place. */
export async function setDamagedFileAside(path: string): Promise<void> {
  try {
    await readJsonObject(path)
  } catch (error) {
    if (!(error instanceof DamagedFileError)) throw error
    const { free } = await keptCopies(path)
    await rename(path, free)
    logger.warn(`${path} was damaged and starts anew; what it held is kept as ${free}`)
  }
}

/** Copies a file beside itself, unless the latest copy holds the same. */
export async function keepCopyAside(path: string): Promise<void> {
  if (!(await fileExists(path))) return
  const { free, latest } = await keptCopies(path)
  if (latest && (await readFile(latest)).equals(await readFile(path))) return
  await copyFile(path, free, constants.COPYFILE_EXCL)
  logger.info(`Kept a copy of ${path} as ${free}`)
}

async function keptCopies(path: string): Promise<{ free: string; latest?: string }> {
  let latest: string | undefined
  let free = path + ending
  for (let number = 2; await fileExists(free); number++) {
    latest = free
    free = `${path}${ending}.${number}`
  }
  return { free, latest }
}
