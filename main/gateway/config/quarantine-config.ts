import { constants, copyFile, readFile } from "node:fs/promises"
import { makePrivate, quarantineExtension, quarantineFile } from "../../core/files/quarantine-file.ts"
import { findUnusedPath } from "../../core/files/unused-path.ts"
import { logger } from "../../core/logger.ts"
import { CorruptFileError, fileExists, readJsonObject } from "./json-files.ts"

/** Renames a file that holds no JSON object, so that a new one can be written in its place. */
export async function quarantineIfCorrupt(path: string): Promise<void> {
  try {
    await readJsonObject(path)
  } catch (error) {
    if (!(error instanceof CorruptFileError)) throw error
    quarantineFile(path)
  }
}

/** Copies a file beside itself, unless the latest copy has the same content. */
export async function backUpFile(path: string): Promise<void> {
  if (!(await fileExists(path))) return
  const { free, latest } = findUnusedPath(path + quarantineExtension)
  if (latest && (await readFile(latest)).equals(await readFile(path))) return
  await copyFile(path, free, constants.COPYFILE_EXCL)
  makePrivate(free)
  logger.info(`Kept a copy of ${path} as ${free}`)
}
