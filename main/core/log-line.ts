import { escapeHidden } from "../../common/hidden-characters.ts"
import { textOf } from "./text-of.ts"

export const logLevels = { debug: 0, info: 1, warn: 2, error: 3 } as const
export type LogLevelName = keyof typeof logLevels

/**
 * The line has no control characters but line feeds and tabs: the names of somebody else's files can contain escape
 * codes that put a command into the clipboard of the terminal.
 */
export function formatLogLine(level: LogLevelName, message: string, values: unknown[], time: Date): string {
  const line = `[${time.toISOString()}] [${level.toUpperCase().padEnd(5)}] ${message}`
  return escapeHidden(values.length ? `${line} ${values.map(valueText).join(" ")}` : line)
}

function valueText(value: unknown): string {
  try {
    if (value instanceof Error) return `${value.message}\n${value.stack ?? ""}`
    if (typeof value === "object") return JSON.stringify(value, null, 2) ?? textOf(value)
  } catch {
    // A circular object, for example, or an error whose message can't be read.
  }
  return textOf(value)
}

/** Whether a formatted line has at least this level. */
export function isLineOfLevel(line: string, minimum: number): boolean {
  if (minimum <= logLevels.debug) return true
  if (minimum === logLevels.info) return !line.includes("] [DEBUG")
  return line.includes("] [ERROR") || (minimum === logLevels.warn && line.includes("] [WARN"))
}
