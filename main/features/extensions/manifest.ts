import { readFileSync } from "node:fs"
import { join } from "node:path"
import { app } from "#shell"
import { fieldsOf } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"

/** Returns the ids in `tessro-extensions.json`, or an empty list if the file is missing or corrupt. */
export function readExtensionIds(): string[] {
  const path = join(app.isPackaged ? app.getResourcesPath() : app.getAppPath(), "tessro-extensions.json")
  try {
    const { main } = fieldsOf(fieldsOf(JSON.parse(readFileSync(path, "utf8"))).extensions)
    logger.info(`[extensions] Loaded manifest from ${path}`)
    return Array.isArray(main) ? main.filter(id => typeof id === "string") : []
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT")
      logger.debug("[extensions] No tessro-extensions.json found, loading all builtin extensions")
    else logger.warn(`[extensions] Failed to parse ${path}, using defaults:`, error)
    return []
  }
}
