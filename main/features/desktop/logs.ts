import { resolve } from "node:path"
import type { HostService } from "../../../common/host-api.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { readTextTail } from "../../core/log-tail.ts"
import { logger } from "../../core/logger.ts"

export function createLogsHostService(): HostService<"logs"> {
  return {
    recent: async payload => ({
      content: await logger.readLogFile(clampLineCount(fieldsOf(payload).tailLines, 100)),
    }),
    memory(payload) {
      const { count } = fieldsOf(payload)
      return logger.getRecentLogs(count === undefined ? undefined : clampLineCount(count, 100))
    },
    dir: () => ({ dir: logger.getLogDir() }),
    filePath: () => ({ path: logger.getLogFilePath() }),
    listFiles: async () => ({ files: await logger.listLogFiles() }),
    async readFile(payload) {
      const { path, tailLines } = fieldsOf(payload)
      return { content: await readTextTail(resolveLogFilePath(path), clampLineCount(tailLines, 200)) }
    },
  }
}

function clampLineCount(value: unknown, fallback: number): number {
  return typeof value === "number" && Number.isFinite(value) ? Math.max(1, Math.floor(value)) : fallback
}

/** Returns the full path of a log file. Throws for any other file, since the page may only read logs. */
function resolveLogFilePath(path: unknown): string {
  const directory = logger.getLogDir()
  if (typeof path === "string" && path && directory) {
    const resolved = resolve(path)
    if (isPathInside(resolved, directory) && resolved.endsWith(".log")) return resolved
  }
  throw new Error("Invalid log file path")
}
