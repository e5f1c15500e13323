import { renameSync } from "node:fs"
import { logger } from "../logger.ts"
import { freeName } from "./free-name.ts"

export const asideEnding = ".tessro-corrupt"

/** Renames a file that makes no sense, so that it stands in nobody's way. */
export function setAside(path: string): void {
  const aside = freeName(path + asideEnding)
  renameSync(path, aside)
  logger.warn(`${path} was damaged; what it held is kept as ${aside}`)
}
