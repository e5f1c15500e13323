import { readConfigText } from "../config/config.ts"
import { parseObject } from "../config/parse-json.ts"
import { configFile } from "../core/paths.ts"
import { type ToolResultMessage, textIn } from "../protocol/messages.ts"
import { withoutFolderLine } from "../sessions/summary.ts"
import type { Model, ModelPart, RequestMessage } from "./model.ts"
import { type OfflineTexts, textsFor } from "./offline-texts.ts"

/**
 * The agent that replies while no model is configured. Understands a few commands, and runs them with the usual tools.
 */
export const offlineModel: Model = {
  provider: "offline",
  id: "offline-agent",
  async *reply({ messages }) {
    const last = messages.at(-1)
    const userTexts = messages.flatMap(message => (message.role === "user" ? userText(message) : []))
    // Commands are the same in all languages, so they don't reveal the user's.
    const texts = textsFor(userTexts.findLast(text => !commandPattern.test(text)) ?? "")
    yield* last?.role === "toolResult"
      ? textReply(describeResult(last, texts))
      : replyTo(userText(last), texts)
  },
}

const userText = (message?: RequestMessage) =>
  withoutFolderLine(message ? textIn(message.content) : "").trim()

const commandPattern = /^(help|list|read|write)\b/i

function* replyTo(text: string, texts: OfflineTexts): Generator<ModelPart> {
  const [, command = "", argument = "", content] =
    /^(\w+)(?:[ \t]+(.*))?(?:\r?\n([\s\S]*))?$/.exec(text) ?? []
  const path = argument.trim()
  if (/^list$/i.test(command)) return yield* toolCallReply("list", path ? { path } : {})
  if (/^read$/i.test(command) && path) return yield* toolCallReply("read", { path })
  // "Write a poem" isn't a command: no text for a file follows.
  if (/^write$/i.test(command) && path && content !== undefined)
    return yield* toolCallReply("write", { path, content })
  const isUnfinished = /^(help|read|write)$/i.test(text)
  yield* textReply(`${isUnfinished ? texts.commands : texts.introduction}\n\n${howToAddModel(texts)}`)
}

function* toolCallReply(name: string, input: Record<string, unknown>): Generator<ModelPart> {
  yield { type: "tool call", name, arguments: input }
  yield { type: "finished", stopReason: "toolUse" }
}

function* textReply(text: string): Generator<ModelPart> {
  yield { type: "text", delta: text }
  yield { type: "finished", stopReason: "stop" }
}

function describeResult({ toolName, content, isError }: ToolResultMessage, texts: OfflineTexts): string {
  const text = textIn(content)
  if (isError) return `${texts.failed} ${text}\n\n${texts.commands}`
  if (toolName === "write") return `${text}.`
  // Longer than any fence in the text, or a Markdown file would close this one.
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map(ticks => ticks.length))
  const fence = "`".repeat(longest + 1)
  return `${fence}\n${text}\n${fence}`
}

function howToAddModel(texts: OfflineTexts): string {
  try {
    parseObject(readConfigText() ?? "{}")
    return texts.addModel
  } catch (error) {
    return texts.correctFile(configFile(), (error as Error).message)
  }
}
