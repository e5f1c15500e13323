/*
 * Builds a chat of any length on the disk, as one JSON line per message, and an index that leads
 * from the session key to that transcript. A message depends on nothing but its position, so two
 * homes get the same transcript, while the index holds the current time. A second call for the
 * same home replaces both files.
 */
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"

const words =
  "The quick brown fox jumps over the lazy dog and thinks about what to do with the rest of the day. "

/** Writes a session in the gateway's format, with prompts and replies in turn. Returns the path of its transcript. */
export function writeLongSession(home: string, sessionKey: string, messageCount: number): string {
  const folder = join(home, ".brantlix/agents/main/sessions")
  const transcript = join(folder, "long.jsonl")
  mkdirSync(folder, { recursive: true })
  const records = Array.from({ length: messageCount }, (_, index) => record(index))
  writeFileSync(transcript, records.map(one => `${JSON.stringify(one)}\n`).join(""))
  const entry = { sessionId: "long", sessionFile: "long.jsonl", updatedAt: Date.now() }
  writeFileSync(join(folder, "sessions.json"), JSON.stringify({ [sessionKey]: entry }, null, 2))
  return transcript
}

function record(index: number) {
  // Position 0 is a prompt, so an even count ends with a reply: of 5000 messages, the last has
  // position 4999.
  const isUser = index % 2 === 0
  const content = [{ type: "text", text: `${index}. ${words.repeat(isUser ? 1 : 5)}` }]
  const message = { id: `m${index}`, timestamp: 1767225600000 + index, content }
  return {
    type: "message",
    id: message.id,
    timestamp: new Date(message.timestamp).toISOString(),
    message: isUser ? { role: "user", ...message } : { role: "assistant", ...message, stopReason: "stop" },
  }
}
