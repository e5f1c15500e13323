/*
 * Sets up session files in a temporary home folder for tests, and builds transcript lines to put
 * in them.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { vi } from "vitest"

/** Creates a home folder for a test, with the given files among the sessions of the agent "main". */
export function testSessions(files: Record<string, string | object>, { stateDir = "" } = {}) {
  const home = mkdtempSync(join(tmpdir(), "sessions-"))
  vi.stubEnv("HOME", home)
  vi.stubEnv("BRANTLIX_STATE_DIR", stateDir && join(home, stateDir))
  const sessionsDir = join(home, stateDir || ".brantlix", "agents", "main", "sessions")
  const at = (name: string) => join(sessionsDir, name)
  for (const [name, content] of Object.entries(files)) {
    // A name may contain subfolders, so the parent is created for each file.
    mkdirSync(dirname(at(name)), { recursive: true })
    writeFileSync(at(name), typeof content === "string" ? content : JSON.stringify(content))
  }
  return { home, at }
}

/**
 * `fields` can replace the type and id, but not the message. The final line feed lets results be
 * concatenated into a transcript.
 */
export const messageLine = (message: object, fields: object = {}) =>
  `${JSON.stringify({ type: "message", id: "m", ...fields, message })}\n`
