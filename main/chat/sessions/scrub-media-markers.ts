import { isPlainObject } from "../../../common/plain-object.ts"
import { editLiveFile } from "../../core/files/edit-live-file.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { resolveTranscriptPath } from "./find-transcript.ts"
import { readSessionIndex, sessionsDirOf } from "./session-index.ts"
import { parseAgentSessionKey } from "./session-key.ts"

/**
 * Removes the lines that name local files from the user's earlier messages, and returns the number of changed messages.
 * To be called before a model gets its media described in words, since it would look for the old files.
 */
export async function scrubStaleMediaMarkers(sessionKey: string): Promise<number> {
  const key = parseAgentSessionKey(sessionKey)
  if (!key) return 0
  const sessionsDir = sessionsDirOf(key.agentId)
  const index = await readSessionIndex(sessionsDir).catch(error => warn("sessions.json", error))
  const transcript = index && resolveTranscriptPath(index, sessionsDir, sessionKey)
  if (!transcript?.ok) return 0

  let changed = 0
  let isRead = false
  try {
    await editLiveFile(transcript.resolvedSrcPath, text => {
      isRead = true
      changed = 0
      const lines = text.split(/\r?\n/).map(line => {
        const scrubbed = scrubRecord(line)
        if (scrubbed !== undefined) changed++
        return scrubbed ?? line
      })
      return changed ? lines.join("\n") : undefined
    })
    return changed
  } catch (error) {
    if (!isRead && (error as NodeJS.ErrnoException).code !== "ENOENT") warn("transcript", error)
    return 0
  }
}

function warn(file: string, error: unknown): undefined {
  logger.warn(`[chat:sendWithMedia] Could not read ${file} before media fallback send: ${messageOf(error)}`)
}

/** Returns the record as a new line, or undefined if nothing changes. */
function scrubRecord(line: string): string | undefined {
  // Most lines contain no marker, and parsing all of them would take long.
  if (!line.includes(marker)) return undefined
  try {
    const record: unknown = JSON.parse(line)
    if (!isPlainObject(record) || !isPlainObject(record.message)) return undefined
    const { role, content } = record.message
    const scrubbed = role === "user" ? scrubContent(content) : content
    if (scrubbed === content) return undefined
    return JSON.stringify({ ...record, message: { ...record.message, content: scrubbed } })
  } catch {
    return undefined
  }
}

/** Returns the same value if nothing had to be removed. */
function scrubContent(content: unknown): unknown {
  if (typeof content === "string") return stripMediaAttachedMarkers(content)
  if (!Array.isArray(content)) return content
  const blocks = content.map(block => {
    if (!isPlainObject(block) || typeof block.text !== "string") return block
    const text = stripMediaAttachedMarkers(block.text)
    return text === block.text ? block : { ...block, text }
  })
  return blocks.some((block, position) => block !== content[position]) ? blocks : content
}

const marker = "[media attached"
const localPathStart = String.raw`(?:[a-z]:[\\/]|/|~[\\/]|\.{1,2}[\\/]|file://|media://inbound/)`
// Finds the line "[media attached 1/2: /a.png]", but neither a web address nor a marker after other text.
const fileMarkerLine = new RegExp(
  String.raw`^\s*\[media attached(?:\s+\d+/\d+)?:\s*${localPathStart}[^\]]+\]\s*$`,
  "i",
)

function stripMediaAttachedMarkers(text: string): string {
  if (!text.includes(marker)) return text
  const lines = text.split(/\r?\n/).filter(line => !fileMarkerLine.test(line))
  return lines.join("\n").trimEnd()
}
