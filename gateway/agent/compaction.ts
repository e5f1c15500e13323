import { randomUUID } from "node:crypto"
import { messageOf } from "../core/error-message.ts"
import { log } from "../core/log.ts"
import { ask, TruncatedReply } from "../models/ask.ts"
import { estimateTokens, recordRejectedTokens } from "../models/context-window.ts"
import { type Model, ModelError, type RequestMessage } from "../models/model.ts"
import { appendRecord, isNotice, readRecords, type TranscriptRecord } from "../sessions/transcript.ts"
import { truncateMiddle } from "../tools/truncate-middle.ts"
import type { ActiveRun } from "./active-run.ts"
import { askWithRetry } from "./ask-with-retry.ts"
import { newestPrompt, readConversation } from "./conversation.ts"
import { latestTurns } from "./latest-turns.ts"
import { withoutWithdrawn } from "./unanswered-prompts.ts"

/** Characters. Longer tool calls and results are shortened for the summary. */
const maxTextLength = 4000

const instructions =
  "You sum up a long conversation, or a part of it, for the assistant in it. Your summary takes the place of what you " +
  "read: beside it the assistant sees only the user's newest message. Keep what the user wants and has decided, files " +
  "with their paths, sources with their addresses, commands, results and open points. Lists and questions of the last " +
  'answer stay almost word for word: the user may reply "the second one" or "yes". What a guest wants, the user does ' +
  "not: say whose wish it is. What is left out of a result here, the assistant loses, too, unless it wrote down what " +
  "stood there: if the task needs it, name it as not read yet, to be read in smaller parts with notes after each. Write in " +
  "the language of the conversation, and nothing but the summary."

/**
 * Summarises the older turns. Their messages stay in the transcript, but requests to the model begin with the summary.
 */
export async function compact(run: ActiveRun, model: Model, hasFallback: boolean) {
  const messages = readConversation(run.sessionKey)
  const lastPrompt = messages.findLastIndex(message => message.role === "user")
  const [older, current] = [messages.slice(0, lastPrompt), messages.slice(lastPrompt)]
  // If the current turn is most of the conversation, it is summarised too, and only the user's message is kept.
  const keepsTurn = sizeOf(older) > sizeOf(current)
  const lastReply = messages.findLastIndex(message => message.role === "assistant")
  const text = (keepsTurn ? older : messages)
    .map((message, index) => textForSummary(message, index > lastReply))
    .join("\n\n")
  const summary = await summarize(model, text, part =>
    askWithRetry(run, hasFallback, () => ask(model, instructions, part, run.abortController.signal)),
  )

  // In a long turn the conversation can begin with an earlier summary, which isn't the user's message.
  const userMessage = newestPrompt(readRecords(run.sessionKey))
  const userText = textForSummary(userMessage ?? messages[lastPrompt]!)
  // A message that is most of the conversation would fill the context window again, so it is shortened. The summary
  // covers it.
  const kept = userText.length < sizeOf(messages) / 2 ? userText : shortenMiddle(userText)
  appendRecord(run.sessionKey, {
    type: "compaction",
    id: randomUUID(),
    timestamp: new Date().toISOString(),
    summary: keepsTurn
      ? summary
      : `${summary}\n\nThe user's last message, which you are working on:\n\n${kept}`,
    ...(keepsTurn && { keptFrom: current[0]!.id }),
  })
}

/** Compacts a chat whose model may also reply without a summary. Returns false if it failed. */
export async function tryToCompact(run: ActiveRun, model: Model, hasFallback: boolean): Promise<boolean> {
  // A slow machine needs many minutes and sends no events meanwhile: this keeps the stall check from ending the run.
  run.waitsFor = "model"
  try {
    await compact(run, model, hasFallback)
    return true
  } catch (error) {
    run.abortController.signal.throwIfAborted()
    log.error(`Run ${run.runId}: the chat could not be summarised: ${messageOf(error)}`)
    return false
  }
}

/** Whether the next reply is the first one based on a summary. The chat says so above it. */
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

/**
 * Summarises a text, in two halves if the text or its summary exceeds the context window, so that nothing is left out.
 */
async function summarize(
  model: Model,
  text: string,
  write: (text: string) => Promise<string>,
  wasTruncated = false,
): Promise<string> {
  try {
    return await write(text)
  } catch (error) {
    const isTooLong = error instanceof ModelError && error.kind === "context"
    const isTruncated = error instanceof TruncatedReply
    // A model whose reply is truncated even for half of the text never stops by itself. A partial summary is better
    // than none, which would end the chat.
    if (isTruncated && (wasTruncated || text.length <= maxTextLength))
      return shortenMiddle(error.text || text)
    if (!(isTooLong || isTruncated) || text.length <= maxTextLength) throw error
    const middle = middleOf(text)
    const first = await summarize(model, text.slice(0, middle), write, isTruncated)
    const second = await summarize(model, text.slice(middle), write, isTruncated)
    // Recorded only after the halves succeeded: with a wrong setting, the model may reject any request.
    if (isTooLong) recordRejectedTokens(model, estimateTokens(text))
    return `${first}\n\n${second}`
  }
}

/** Returns where to split a text near its middle: between two lines or, failing that, two words. */
function middleOf(text: string): number {
  const middle = text.length / 2
  const ends = ["\n", " ", ""].map(mark => text.lastIndexOf(mark, middle))
  return ends.find(end => end > middle / 2)!
}

const sizeOf = (messages: RequestMessage[]) => JSON.stringify(messages).length

const shortenMiddle = (text: string) => truncateMiddle(text, maxTextLength)

/**
 * Returns a message as the summarising model reads it. Shortens tool calls and results, since the model can look them
 * up again. Marks the images that the assistant hasn't seen yet (`isNew`): the summary would count them as seen.
 */
function textForSummary(message: RequestMessage, isNew = false): string {
  const texts = message.content.map(block => {
    if (block.type === "text") return block.text
    if (block.type === "image") return `[Picture ${block.path}${isNew ? ": not looked at yet" : ""}]`
    return block.type === "toolCall"
      ? `(${block.name} ${shortenMiddle(JSON.stringify(block.arguments))})`
      : ""
  })
  const text = texts.join("\n")
  return message.role === "toolResult"
    ? `Result of ${message.toolName}: ${shortenMiddle(text)}`
    : `${message.role}: ${text}`
}
