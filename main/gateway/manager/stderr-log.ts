import { logger } from "../../core/logger.ts"

const ringSize = 120

const all = (...parts: string[]) => ({ isIn: (line: string) => parts.every(part => line.includes(part)) })

const dropped = [all("brantlix-control-ui", "token_mismatch"), all("closed before connect", "token mismatch")]
const quiet = [
  all("[ws] closed before connect", "code=1005"),
  all("security warning: dangerous config flags enabled"),
  all("ExperimentalWarning"),
  all("DeprecationWarning"),
  all("Debugger attached"),
  all("Config warnings:"),
  all("node: --require is not allowed in NODE_OPTIONS"),
]

export function classifyGatewayStderrLine(line: string) {
  const normalized = line.trim()
  if (!normalized || dropped.some(rule => rule.isIn(normalized)))
    return { level: "drop" as const, normalized }
  return {
    level: quiet.some(rule => rule.isIn(normalized)) ? ("debug" as const) : ("warn" as const),
    normalized,
  }
}

/** The latest lines of a start attempt, which may contain the reason for its failure. */
export class StartupStderr {
  #lines: string[] = []

  get lines(): readonly string[] {
    return this.#lines
  }

  reset() {
    this.#lines = []
  }

  append(line: string) {
    const trimmed = line.trim()
    if (!trimmed) return
    this.#lines.push(trimmed)
    if (this.#lines.length > ringSize) this.#lines.shift()
  }
}

/**
 * Returns a function that logs the stderr lines of one gateway process. A repeated line is logged once, and its repeats
 * are counted at every 50th.
 */
export function createStderrLogger() {
  const counts = new Map<string, number>()
  return (line: string) => {
    const { level, normalized } = classifyGatewayStderrLine(line)
    if (level === "drop") return
    // Lines that contain a time never repeat. If a gateway runs for weeks, they mustn't fill the memory.
    if (counts.size > 1000) counts.clear()
    const count = (counts.get(normalized) ?? 0) + 1
    counts.set(normalized, count)
    if (count === 1) logger[level](`[Gateway stderr] ${normalized}`)
    else if (count % 50 === 0) {
      logger.debug(`[Gateway stderr] (suppressed ${count} repeats) ${normalized}`)
    }
  }
}
