import { appendFileSync, mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setImmediate as nextTurn } from "node:timers/promises"
import { openLogFile } from "../main/core/log-file.ts"
import { compare } from "./measure/compare.ts"

export const name = "10,000 log lines, against one append for each"

export async function run(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const file = openLogFile(join(folder, "gathered.log"))
  try {
    return await compare(
      async () => {
        await logLines(line => file.append(line))
        file.flushSync()
      },
      () => logLines(line => appendFileSync(join(folder, "single.log"), `${line}\n`)),
    )
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Logs as the application does: a few lines, then other work. */
async function logLines(log: (line: string) => void): Promise<void> {
  for (let number = 1; number <= 10_000; number++) {
    log(`[2026-03-04T05:06:07.089Z] [INFO ] Line ${number} of a busy minute`)
    if (number % 10 === 0) await nextTurn()
  }
}
