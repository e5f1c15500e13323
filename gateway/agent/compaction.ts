import { randomUUID } from "node:crypto"
import { ask } from "../models/ask.ts"
import { type Model, ModelError, type RequestMessage } from "../models/model.ts"
import { noteRefused, tokensIn, windowOf } from "../models/window.ts"
import {
  appendRecord,
  isNotice,
  readRecords,
  type TranscriptRecord,
  turnsIn,
} from "../sessions/transcript.ts"
import { cutMiddle } from "../tools/cut-middle.ts"
import type { ActiveRun } from "./active-run.ts"
import { readConversation } from "./conversation.ts"
import { latestTurns } from "./latest-turns.ts"
import { withoutWithdrawn } from "./unanswered.ts"

/** Characters of one long text that are enough to sum it up. */
const longestText = 4000

const instructions =
  "You write the summary with which an assistant goes on with a long conversation after its older part is gone. " +
  "Keep what the user wants, decisions, file names, commands, results and open points. Answer with the summary alone."

/** Lets the model sum up the older turns. The messages stay in the transcript; requests begin from the summary. */
export async function compact(run: ActiveRun, model: Model, isRefused = false) {
  const messages = readConversation(run.sessionKey)
  const lastPrompt = messages.findLastIndex(message => message.role === "user")
  const [older, current] = [messages.slice(0, lastPrompt), messages.slice(lastPrompt)]
  // When the turn at work is itself what fills the window, it is summed up too, all but the user's words.
  const keepTurn = sizeOf(older) > sizeOf(current)
  const text = (keepTurn ? older : messages).map(describe).join("\n\n")
  // What the model has just taken as a conversation it takes as a text, too.
  const length = isRefused ? Math.min(text.length, sizeOf(messages) / 2, windowOf(model) * 2) : text.length
  const summary = await sumUp(run, model, text, length)

  // In a long turn the conversation can begin with a summary, which is not what the user said.
  const question = turnsIn(readRecords(run.sessionKey)).findLast(({ role }) => role === "user")
  const words = describe(question ?? messages[lastPrompt]!)
  appendRecord(run.sessionKey, {
    type: "compaction",
    id: randomUUID(),
    timestamp: new Date().toISOString(),
    summary: keepTurn
      ? summary
      : `${summary}\n\nThe user's last message, which you are working on:\n\n${words}`,
    ...(keepTurn && { keptFrom: current[0]!.id }),
  })
}

/** Whether the next reply is the first that goes by a summary: the chat says so above it. */
export function isFirstAfterSummary(sessionKey: string): boolean {
  const last = readRecords(sessionKey).findLast(record => record.type === "compaction" || isReply(record))
  if (last?.type !== "compaction" || !last.summary) return false
  return withoutWithdrawn(sessionKey, latestTurns(sessionKey)).includes(last)
}

const isReply = (record: TranscriptRecord) =>
  record.type === "message" &&
  record.message?.role === "assistant" &&
  record.message.content.length > 0 &&
  !isNotice(record.message)

/** Leaves out ever more of a text until the model takes it. */
async function sumUp(run: ActiveRun, model: Model, text: string, length: number): Promise<string> {
  const part = cutMiddle(text, Math.max(length, longestText))
  try {
    const summary = await ask(model, instructions, part, run.stop.signal)
    if (!summary) throw new Error("the model answered nothing")
    return summary
  } catch (error) {
    const isTooLong = error instanceof ModelError && error.kind === "context"
    if (!isTooLong || length <= longestText) throw error
    const summary = await sumUp(run, model, text, length / 2)
    // Only now: a wrong setting can have it refuse whatever is sent.
    noteRefused(model, tokensIn(part))
    return summary
  }
}

const sizeOf = (messages: RequestMessage[]) => JSON.stringify(messages).length

function describe(message: RequestMessage): string {
  const speaker = message.role === "toolResult" ? `Result of ${message.toolName}` : message.role
  const texts = message.content.map(block => {
    if (block.type === "text") return block.text
    return block.type === "toolCall" ? `(${block.name} ${JSON.stringify(block.arguments)})` : ""
  })
  // An earlier summary holds nothing that could be left out.
  const isSummary = message.role === "user" && texts[0]?.startsWith("Summary of the conversation so far:")
  return `${speaker}: ${isSummary ? texts.join("\n") : cutMiddle(texts.join("\n"), longestText)}`
}
