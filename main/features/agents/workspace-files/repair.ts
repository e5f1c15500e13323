import { readdir, readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { logger } from "../../../core/logger.ts"
import { isOnlyContextBlock } from "./context-block.ts"
import { isManagedFolder, leadsToText, listWorkspaces } from "./workspaces.ts"

/** Removes files that contain only the application's lines: the gateway then writes them again, with its own text. */
export async function repairAppOnlyBootstrapFiles(): Promise<void> {
  for (const { dir } of await listWorkspaces()) {
    if (!(await isManagedFolder(dir))) continue
    for (const name of (await readdir(dir).catch(() => [])).filter(name => name.endsWith(".md"))) {
      const path = join(dir, name)
      if (!(await leadsToText(path))) continue
      const text = await readFile(path, "utf8").catch(() => "")
      if (!isOnlyContextBlock(text)) continue
      try {
        await rm(path)
        logger.info(`Removed Tessro-only bootstrap file for re-seeding: ${name} (${dir})`)
      } catch (error) {
        logger.warn(`Failed to remove Tessro-only bootstrap file: ${path}`, error)
      }
    }
  }
}
