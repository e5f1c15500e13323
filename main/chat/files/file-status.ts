import type { Stats } from "node:fs"
import type { FileStatus } from "../../../common/host/files.ts"

export function fileStatus(stats: Stats, readOnly: boolean): FileStatus {
  const { size, mtimeMs } = stats
  return { ok: true, size, mtime: mtimeMs, isFile: stats.isFile(), isDir: stats.isDirectory(), readOnly }
}
