import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs"
import { dirname } from "node:path"
import { gatewayPath } from "./paths.ts"

const maxLogBytes = 10 * 1024 * 1024

/** Appends a line, and rotates a full file, with one old copy. Never throws: a failing log must stop nothing. */
function append(name: string, line: string) {
  const path = gatewayPath("logs", name)
  try {
    mkdirSync(dirname(path), { recursive: true })
    if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > maxLogBytes) renameSync(path, `${path}.1`)
    appendFileSync(path, line, { mode: 0o600 })
  } catch {}
}

/** The log of the gateway itself. Must never contain a key, a token or the text of a chat. */
export const log = {
  info(text: string) {
    append("gateway.log", `${new Date().toISOString()} info ${text}\n`)
  },
  error(text: string) {
    const line = `${new Date().toISOString()} error ${text}\n`
    append("gateway.log", line)
    append("gateway.err.log", line)
  },
}
