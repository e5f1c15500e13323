import { appendFile, appendFileSync } from "node:fs"

const flushThresholdLines = 20
const flushDelayMs = 500

/** File options. Logs contain paths and errors, which other users must not read. */
export const ownerOnly = { mode: 0o600 }

export interface LogFile {
  append(line: string): void
  /** To be called when the process ends, since asynchronous writes no longer run then. */
  flushSync(): void
}

/**
 * Batches lines, so that a burst of them takes a few writes instead of one for each. If a write fails, its lines are
 * lost: a full disk must not stop the application.
 */
export function openLogFile(path: string): LogFile {
  let lines: string[] = []
  let timer: NodeJS.Timeout | undefined
  let writing = false

  function flushWhenDue(): void {
    if (lines.length >= flushThresholdLines) flush()
    if (timer || !lines.length) return
    timer = setTimeout(() => {
      timer = undefined
      flush()
    }, flushDelayMs).unref()
  }

  function flush(): void {
    if (writing || !lines.length) return
    const text = takeLines()
    writing = true
    appendFile(path, text, ownerOnly, () => {
      writing = false
      if (lines.length) flushWhenDue()
    })
  }

  function takeLines(): string {
    const text = `${lines.join("\n")}\n`
    lines = []
    return text
  }

  return {
    append(line) {
      lines.push(line)
      flushWhenDue()
    },
    flushSync() {
      if (!lines.length) return
      try {
        appendFileSync(path, takeLines(), ownerOnly)
      } catch {}
    },
  }
}
