import { renameSync } from "node:fs"
import { logger } from "../../core/logger.ts"
import { freeName } from "./free-name.ts"

/** Renames a file that makes no sense, so that it stands in nobody's way. */
export function setAside(path: string): void {
  const aside = freeName(`${path}.tessro-corrupt`)
  renameSync(path, aside)
  logger.warn(`${path} was damaged; what it held is kept as ${aside}`)
}
