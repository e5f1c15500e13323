import { readConfigText } from "../config/config.ts"
import { parseObject } from "../config/parse.ts"
import { configFile } from "../config/paths.ts"
import type { TextBlock, ToolResultMessage } from "../protocol/messages.ts"
import { withoutFolderLine } from "../sessions/summary.ts"
import type { Model, ModelPart, RequestMessage } from "./model.ts"

/** Answers on a machine without any model: a handful of commands, carried out with the same tools. */
export const offlineModel: Model = {
  provider: "offline",
  id: "offline-agent",
  async *reply({ messages }) {
    const last = messages.at(-1)
    yield* last?.role === "toolResult" ? tell(report(last)) : answer(userText(last))
  },
}

const textOf = (content: RequestMessage["content"]) =>
  content.flatMap(block => (block.type === "text" ? [(block as TextBlock).text] : [])).join("\n")

const userText = (message?: RequestMessage) =>
  withoutFolderLine(message ? textOf(message.content) : "").trim()

function* answer(text: string): Generator<ModelPart> {
  const [, command = "", argument = "", content] =
    /^(\w+)(?:[ \t]+(.*))?(?:\r?\n([\s\S]*))?$/.exec(text) ?? []
  const path = argument.trim()
  if (/^list$/i.test(command)) return yield* call("list", path ? { path } : {})
  if (/^read$/i.test(command) && path) return yield* call("read", { path })
  // "Write a poem" names no file.
  if (/^write$/i.test(command) && path && content !== undefined)
    return yield* call("write", { path, content })
  yield* tell(
    /^(help|read|write)$/i.test(text) ? `${commands}\n\n${howToAddModel(text)}` : introduction(text),
  )
}

function* call(name: string, input: Record<string, unknown>): Generator<ModelPart> {
  yield { type: "tool call", name, arguments: input }
  yield { type: "finished", stopReason: "toolUse" }
}

function* tell(text: string): Generator<ModelPart> {
  yield { type: "text", delta: text }
  yield { type: "finished", stopReason: "stop" }
}

function report({ toolName, content, isError }: ToolResultMessage): string {
  const text = textOf(content)
  if (isError) return `That did not work: ${text}\n\n${commands}`
  if (toolName === "write") return `${text}.`
  // Longer than any fence in the text, or a Markdown file would end its own frame.
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map(ticks => ticks.length))
  const fence = "`".repeat(longest + 1)
  return `${fence}\n${text}\n${fence}`
}

const commands = `I understand:

- \`list\` or \`list <folder>\` shows the files of a folder
- \`read <file>\` shows a file
- \`write <file>\` writes the text on the following lines to a file
- \`help\` shows this list`

const introduction = (question: string) =>
  `I am the built-in offline agent, not a language model. \
I can list, read and write the files of this folder: send \`help\` to see how.

${howToAddModel(question)}`

/** Whoever writes in these letters may not read English. */
const inOtherLetters: [RegExp, string][] = [
  [
    /[\p{Script=Hiragana}\p{Script=Katakana}]/u,
    "AI モデルがまだありません。「設定」の「AI プロバイダー」で追加してください。",
  ],
  [/\p{Script=Han}/u, "还没有 AI 模型。请在“设置”的“AI 服务商”中添加。"],
  [/\p{Script=Cyrillic}/u, "Модели ИИ пока нет. Добавьте её в разделе «Настройки» → «Провайдеры ИИ»."],
]

function howToAddModel(question: string): string {
  try {
    parseObject(readConfigText() ?? "{}")
    const translated = inOtherLetters.find(([letters]) => letters.test(question))?.[1]
    const hint = "To talk to a real model, add one in Settings → AI Providers."
    return translated ? `${hint}\n\n**${translated}**` : hint
  } catch (error) {
    const reason = (error as Error).message
    return `To talk to a real model, correct \`${configFile()}\` first, which cannot be read: ${reason}.`
  }
}
