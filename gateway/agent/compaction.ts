import { randomUUID } from "node:crypto"
import { ask } from "../models/ask.ts"
import type { Model, RequestMessage } from "../models/model.ts"
import { appendRecord, messagesIn, readRecords, turnsIn } from "../sessions/transcript.ts"
import { cutMiddle } from "../tools/cut-middle.ts"
import type { ActiveRun } from "./active-run.ts"
import { readConversation } from "./conversation.ts"

const fullFrom = 0.8
/** Characters of one long text that are enough to sum it up. */
const longestText = 4000

const instructions =
  "You write the summary with which an assistant goes on with a long conversation after its older part is gone. " +
  "Keep what the user wants, decisions, file names, commands, results and open points. Answer with the summary alone."

/** Whether the last request already used most of what the model can take. */
export function isNearlyFull(sessionKey: string, { contextWindow }: Model): boolean {
  if (!contextWindow) return false
  const records = readRecords(sessionKey)
  const current = records.slice(records.findLastIndex(record => record.type === "compaction") + 1)
  const usages = messagesIn(current).flatMap(message => (message.role === "assistant" && message.usage) || [])
  return (usages.at(-1)?.totalTokens ?? 0) > contextWindow * fullFrom
}

/** Lets the model sum up the older turns. The messages stay in the transcript; requests begin from the summary. */
export async function compact(run: ActiveRun, model: Model) {
  const messages = readConversation(run.sessionKey)
  const lastPrompt = messages.findLastIndex(message => message.role === "user")
  const [older, current] = [messages.slice(0, lastPrompt), messages.slice(lastPrompt)]
  // When the turn at work is itself what fills the window, it is summed up too, all but the user's words.
  const keepTurn = sizeOf(older) > sizeOf(current)
  const limit = Math.min(sizeOf(messages) / 2, (model.contextWindow ?? Number.POSITIVE_INFINITY) * 2)
  const text = cutMiddle(
    (keepTurn ? older : messages).map(describe).join("\n\n"),
    Math.max(limit, longestText),
  )

  const summary = await ask(model, instructions, text, run.stop.signal)
  if (!summary) throw new Error("the model answered nothing")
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

const sizeOf = (messages: RequestMessage[]) => JSON.stringify(messages).length

function describe(message: RequestMessage): string {
  const speaker = message.role === "toolResult" ? `Result of ${message.toolName}` : message.role
  const texts = message.content.map(block => {
    if (block.type === "text") return block.text
    return block.type === "toolCall" ? `(${block.name} ${JSON.stringify(block.arguments)})` : ""
  })
  return `${speaker}: ${cutMiddle(texts.join("\n"), longestText)}`
}
