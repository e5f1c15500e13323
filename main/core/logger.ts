import { appendFileSync, chmod, mkdirSync, readdirSync } from "node:fs"
import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { app } from "#shell"
import type { LogFileInfo } from "../../common/host/logs.ts"
import { type LogFile, openLogFile, ownerOnly } from "./log-file.ts"
import { formatLogLine, isLineOfLevel, type LogLevelName, logLevels } from "./log-line.ts"
import { readLastPieces } from "./log-tail.ts"
import { messageOf } from "./text-of.ts"

const maxRecentLines = 500

/** Creates a logger. It doesn't mask secrets: its callers have to. */
export function createLogger() {
  let level: number = logLevels.debug
  let directory: string | null = null
  let path: string | null = null
  let file: LogFile | undefined
  const recentLines: string[] = []

  const emit =
    (name: LogLevelName) =>
    (message: string, ...values: unknown[]): void => {
      if (logLevels[name] < level) return
      const line = formatLogLine(name, message, values, new Date())
      console[name](line)
      recentLines.push(line)
      if (recentLines.length > maxRecentLines) recentLines.shift()
      file?.append(line)
    }

  return {
    debug: emit("debug"),
    info: emit("info"),
    warn: emit("warn"),
    error: emit("error"),

    setLevel(newLevel: number): void {
      level = newLevel
    },

    /** Opens the day's log file. Lines that were logged earlier are only on the console and in `getRecentLogs`. */
    init(): void {
      try {
        if (app.isPackaged && level < logLevels.info) level = logLevels.info
        directory = join(app.getPath("userData"), "logs")
        mkdirSync(directory, { recursive: true })
        const now = new Date().toISOString()
        path = join(directory, `tessro-${now.slice(0, 10)}.log`)
        file = openLogFile(path)
        const rule = "=".repeat(80)
        const title = `[${now}] === Tessro Session Start (v${app.getVersion()}) ===`
        appendFileSync(path, `\n${rule}\n${title}\n${rule}\n`, ownerOnly)
        // Earlier versions created logs that every user of the machine could read.
        for (const name of readdirSync(directory).filter(isLogName)) {
          chmod(join(directory, name), ownerOnly.mode, () => {})
        }
      } catch (error) {
        console.error("Failed to initialize logger:", error)
      }
    },

    flushSync(): void {
      file?.flushSync()
    },

    getLogDir: () => directory,
    getLogFilePath: () => path,

    getRecentLogs(count?: number, minimumLevel: number = logLevels.debug): string[] {
      const lines = recentLines.filter(line => isLineOfLevel(line, minimumLevel))
      return count ? lines.slice(-count) : lines
    },

    async readLogFile(tailLines = 200): Promise<string> {
      if (!path) return "(No log file found)"
      try {
        return await readLastPieces(path, Math.max(1, Math.floor(tailLines)))
      } catch (error) {
        return `(Failed to read log file: ${messageOf(error)})`
      }
    },

    async listLogFiles(): Promise<LogFileInfo[]> {
      if (!directory) return []
      try {
        const names = (await readdir(directory)).filter(isLogName)
        const files = await Promise.all(names.map(name => describe(join(directory!, name), name)))
        return files.sort((a, b) => (a.modified < b.modified ? 1 : -1))
      } catch {
        return []
      }
    },
  }
}

const isLogName = (name: string) => name.endsWith(".log")

async function describe(path: string, name: string): Promise<LogFileInfo> {
  const { size, mtime } = await stat(path)
  return { name, path, size, modified: mtime.toISOString() }
}

export const logger = createLogger()

process.on("exit", logger.flushSync)

// The program that reads our output may end first (`npm start | head -1`). The application continues without a console.
process.stdout.on("error", () => {})
process.stderr.on("error", () => {})
