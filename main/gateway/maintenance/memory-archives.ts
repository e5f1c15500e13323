import { existsSync, readdirSync, renameSync } from "node:fs"
import { join } from "node:path"
import { unusedPath } from "../../core/files/unused-path.ts"
import { getBrantlixStateDir } from "../config/paths.ts"

const ending = ".migrated"

export interface ArchiveRepair {
  status: "unchanged" | "updated" | "failed"
  movedArchives: { from: string; to: string }[]
  /** Why the repair failed. */
  error?: unknown
}

/** Renames the archive of each note that exists again, since the gateway would overwrite it. */
export function preserveMemoryMigrationArchives(): ArchiveRepair {
  const folder = join(getBrantlixStateDir(), "memory")
  const movedArchives: ArchiveRepair["movedArchives"] = []
  try {
    if (!existsSync(folder)) return { status: "unchanged", movedArchives }
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const from = join(folder, entry.name)
      if (!entry.isFile() || !from.endsWith(ending) || !existsSync(from.slice(0, -ending.length))) continue
      const to = unusedPath(from)
      renameSync(from, to)
      movedArchives.push({ from, to })
    }
    return { status: movedArchives.length ? "updated" : "unchanged", movedArchives }
  } catch (error) {
    return { status: "failed", movedArchives, error }
  }
}
