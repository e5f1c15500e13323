import { appendFileSync, closeSync, mkdirSync, openSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { messageOf } from "../core/error-message.ts"
import { log } from "../core/log.ts"
import { statePath } from "../core/paths.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import { appendMessage, readMessages, SessionGone } from "../sessions/transcript.ts"

/*
 * A write-ahead log for streamed replies. The transcript holds only whole messages, so each piece of a reply is
 * appended to a file of its own before anybody is shown the piece. If the gateway is killed, nothing that the reader
 * saw is lost.
 */

/** The first line of a file names the session, each further line is a piece of the reply. */
type Owner = { sessionKey: string }
type Piece = { type: "text" | "thought"; delta: string }

const draftPath = (...name: string[]) => statePath("state", "drafts", ...name)
const fileOf = (messageId: string) => draftPath(`${messageId}.jsonl`)

/** File descriptors by message id. */
const openDrafts = new Map<string, number>()

export function appendPiece(sessionKey: string, messageId: string, { type, delta }: Piece) {
  const file = openDrafts.get(messageId) ?? createDraft({ sessionKey }, messageId)
  append(file, { type, delta })
}

function createDraft(owner: Owner, messageId: string): number {
  mkdirSync(draftPath(), { recursive: true, mode: 0o700 })
  const file = openSync(fileOf(messageId), "a", 0o600)
  openDrafts.set(messageId, file)
  append(file, owner)
  return file
}

const append = (file: number, line: Owner | Piece) => appendFileSync(file, `${JSON.stringify(line)}\n`)

/** Deletes the draft of a message that is in the transcript now, or whose chat was deleted. */
export function deleteDraft(messageId: string) {
  if (closeDraft(messageId)) rmSync(fileOf(messageId), { force: true })
}

/**
 * Closes a draft but keeps its file, so that it can be restored once a full disk has space again. Returns false if none
 * was open.
 */
export function closeDraft(messageId: string): boolean {
  const file = openDrafts.get(messageId)
  if (file !== undefined) closeSync(file)
  return openDrafts.delete(messageId)
}

/** Restores the replies that a crash or a full disk has kept out of their transcripts. */
export function restoreDrafts() {
  mkdirSync(draftPath(), { recursive: true, mode: 0o700 })
  for (const name of readdirSync(draftPath())) {
    const id = name.replace(/\.jsonl$/, "")
    if (openDrafts.has(id)) continue
    try {
      restore(id, readFileSync(draftPath(name), "utf8"))
    } catch (error) {
      if (!(error instanceof SessionGone)) {
        log.error(
          `An interrupted reply could not be restored. The next prompt retries it: ${messageOf(error)}`,
        )
        continue
      }
    }
    rmSync(draftPath(name), { force: true })
  }
}

function restore(id: string, text: string) {
  const [owner, ...pieces] = text.split("\n").flatMap(parseLine)
  const { sessionKey } = (owner ?? {}) as Partial<Owner>
  if (!sessionKey || readMessages(sessionKey).some(message => message.id === id)) return
  const content = (pieces as Piece[]).reduce(addPiece, [])
  if (!content.length) return
  appendMessage(sessionKey, { role: "assistant", id, timestamp: Date.now(), content, stopReason: "aborted" })
}

/** Returns [] for a line that a full disk has truncated. */
function parseLine(line: string): object[] {
  try {
    return [JSON.parse(line)]
  } catch {
    return []
  }
}

type Content = AssistantMessage["content"]

/** Merges consecutive pieces of the same kind into one block. */
function addPiece(content: Content, { type, delta }: Piece): Content {
  const last = content.at(-1)
  if (type === "text" && last?.type === "text") last.text += delta
  else if (type === "thought" && last?.type === "thinking") last.thinking += delta
  else content.push(type === "text" ? { type, text: delta } : { type: "thinking", thinking: delta })
  return content
}
