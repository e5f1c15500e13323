/*
 * Fills a home with three records of the same chats: a transcript for each, an index of the
 * sessions, and a SQLite table that gives each session its folder. One loop derives key, id and
 * time once per chat and uses them in all three, so that they agree. The index is gathered in
 * memory and written after the loop, and the rows of the table are committed together.
 */
import { mkdirSync, utimesSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"

const hourMs = 3_600_000

/** Fills a home as years of daily use do: `count` chats, the latest first, and 130 in each folder. */
export function writeManyChats(home: string, count: number): void {
  const state = join(home, ".brantlix")
  const sessions = join(state, "agents/main/sessions")
  mkdirSync(sessions, { recursive: true })
  // Without `recursive`, this throws if the folder exists, so a home can be filled just once.
  mkdirSync(join(state, "state"))
  const database = new DatabaseSync(join(state, "state/brantlix.sqlite"))
  // The transaction stays open until the COMMIT after the loop. Otherwise, SQLite would commit
  // every row by itself, which is slow with thousands of them.
  database.exec(
    `CREATE TABLE acp_replay_sessions
     (session_key TEXT PRIMARY KEY, session_id TEXT NOT NULL, cwd TEXT NOT NULL, updated_at INTEGER NOT NULL);
     BEGIN`,
  )
  const addFolder = database.prepare("INSERT INTO acp_replay_sessions VALUES (?, ?, ?, ?)")

  const index: Record<string, object> = {}
  const now = Date.now()
  for (let number = 0; number < count; number++) {
    const sessionKey = `agent:main:session-${number}`
    const sessionId = `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`
    const sessionFile = `${sessionId}.jsonl`
    // The chats are four hours apart: number 0 is 4 hours old, and number 3999 is 16,000 hours
    // old, about 22 months.
    const updatedAt = now - (number + 1) * 4 * hourMs
    const prompt = `Question ${number}: what did we decide about the plan for that week?`
    const reply = `Answer ${number}: we put it off until everybody had read the notes of the meeting.`
    index[sessionKey] = {
      sessionId,
      sessionFile,
      updatedAt,
      derivedTitle: prompt,
      lastMessagePreview: reply,
    }
    const said = [
      ["user", prompt],
      ["assistant", reply],
    ].map(([role, text]) => {
      const id = `${role}-${number}`
      const message = {
        role,
        id,
        timestamp: updatedAt,
        content: [{ type: "text", text }],
        stopReason: "stop",
      }
      return `${JSON.stringify({ type: "message", id, timestamp: new Date(updatedAt).toISOString(), message })}\n`
    })
    const transcript = join(sessions, sessionFile)
    writeFileSync(transcript, said.join(""))
    // `utimesSync` takes seconds. Without this, all files would seem to be from now, whatever the
    // index says.
    utimesSync(transcript, updatedAt / 1000, updatedAt / 1000)
    // Chats 0 to 129 share folder 0, and chat 130 begins folder 1: so 4000 chats need 31 folders.
    const folder = join(home, "projects", String(Math.floor(number / 130)))
    mkdirSync(folder, { recursive: true })
    addFolder.run(sessionKey, sessionId, folder, updatedAt)
  }
  writeFileSync(join(sessions, "sessions.json"), JSON.stringify(index, null, 2))
  database.exec("COMMIT")
  database.close()
}
