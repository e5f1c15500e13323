import { chmodSync, renameSync, statSync } from "node:fs"
import { logger } from "../logger.ts"
import { freeName } from "./free-name.ts"

export const asideEnding = ".tessro-corrupt"

/** Renames a file that makes no sense, so that it stands in nobody's way. Answers where it is now. */
export function setAside(path: string): string {
  const aside = freeName(path + asideEnding)
  renameSync(path, aside)
  makePrivate(aside)
  logger.warn(`${path} was damaged; what it held is kept as ${aside}`)
  return aside
}

/** What is kept of a file may hold keys, and a copy has the mode of its original. */
export function makePrivate(path: string): void {
  try {
    if (statSync(path).isFile()) chmodSync(path, 0o600)
  } catch (error) {
    logger.warn(`Others may be able to read ${path}:`, error)
  }
}
