import { chmodSync, renameSync, statSync } from "node:fs"
import { logger } from "../logger.ts"
import { unusedPath } from "./unused-path.ts"

export const quarantineExtension = ".tessro-corrupt"

/** Renames a corrupt file, so that a new one can take its place. Returns the new path. */
export function quarantineFile(path: string): string {
  const quarantinePath = unusedPath(path + quarantineExtension)
  renameSync(path, quarantinePath)
  makePrivate(quarantinePath)
  logger.warn(`${path} was corrupt, and has been renamed to ${quarantinePath}`)
  return quarantinePath
}

/**
 * Makes a file readable by its owner alone: what is kept of a file may contain keys, and a copy has the mode of its
 * original.
 */
export function makePrivate(path: string): void {
  try {
    if (statSync(path).isFile()) chmodSync(path, 0o600)
  } catch (error) {
    logger.warn(`Others may be able to read ${path}:`, error)
  }
}
