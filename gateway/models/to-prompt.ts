import type { AssistantMessage, ImageBlock, TextBlock } from "../protocol/messages.ts"
import { type Habit, habitsOf } from "./habits.ts"
import type { CallOptions } from "./language-model.ts"
import type { ModelRequest, RequestMessage } from "./model.ts"
import { readPicture } from "./picture.ts"

type Prompt = CallOptions["prompt"]
type UserParts = Extract<Prompt[number], { role: "user" }>["content"]
type AssistantParts = Extract<Prompt[number], { role: "assistant" }>["content"]

type Reader = { provider: string; id: string; takesImages: boolean }

/** The conversation in the form of the providers' packages. */
export async function toPrompt({ instructions, messages }: ModelRequest, reader: Reader): Promise<Prompt> {
  const prompt: Prompt = [{ role: "system", content: instructions.toWellFormed() }]
  const habits = habitsOf(reader)
  const currentTurn = messages.findLastIndex(message => message.role === "user")
  let results: ImageBlock[] = []
  for (const [index, message] of messages.entries()) {
    const next = messages[index + 1]?.role
    const hidden = whyHidden(reader, next)
    if (message.role === "toolResult") {
      const output = {
        type: message.isError ? ("error-text" as const) : ("text" as const),
        value: textOf(message),
      }
      const { toolCallId } = message
      const toolName = sendable(message.toolName)
      const result = { type: "tool-result" as const, toolCallId, toolName, output }
      const last = prompt.at(-1)
      // Google wants the results of one answer together.
      if (last?.role === "tool") last.content.push(result)
      else prompt.push({ role: "tool", content: [result] })
      results.push(...message.content.filter(block => block.type === "image"))
      // Not every provider takes pictures as a result, and nothing may stand between two results.
      if (next !== "toolResult" && results.length) {
        add(prompt, { role: "user", content: await userParts(results, hidden) })
        results = []
      }
    } else if (message.role === "user") {
      add(prompt, { role: "user", content: await userParts(message.content, hidden) })
    } else {
      const content = assistantParts(message, reader, habits, index > currentTurn)
      if (content.length) add(prompt, { role: "assistant", content })
    }
  }
  for (const message of prompt) {
    if (message.role === "user") message.content = joinTexts(message.content)
    if (message.role !== "assistant") continue
    message.content = mendThoughts(message.content, habits)
    const call = message.content.find(part => part.type === "tool-call")
    if (call && habits.has("sealedCalls")) message.providerOptions = sealFor(call.toolCallId)
  }
  if (habits.has("answerToTools")) answerTools(prompt)
  // Makes the provider keep what stands before these places, where it has to be told. Others ignore it.
  for (const message of [prompt[0]!, prompt.at(-1)!]) {
    message.providerOptions = { anthropic: { cacheControl: { type: "ephemeral" } } }
  }
  return prompt
}

/** Some local models refuse two messages in a row from one side, which a failed reply leaves behind. */
function add(prompt: Prompt, message: Extract<Prompt[number], { role: "user" | "assistant" }>) {
  const last = prompt.at(-1)
  if (last?.role === message.role) (last.content as object[]).push(...message.content)
  else prompt.push(message)
}

/** Providers refuse a thought that nothing follows, which a call that was cut leaves behind. */
function mendThoughts(parts: AssistantParts, habits: Set<Habit>): AssistantParts {
  const end = parts.findLastIndex(part => part.type !== "reasoning")
  const mended = parts.slice(0, end + 1)
  const lacksThought = habits.has("allThoughts") && !mended.some(part => part.type === "reasoning")
  return lacksThought ? [{ type: "reasoning", text: " " }, ...mended] : mended
}

/** Google's own word for a seal that is lost, in the form of OpenRouter: one for all calls of an answer. */
const sealFor = (id: string) => {
  const data = "skip_thought_signature_validator"
  const seal = { type: "reasoning.encrypted", data, id, format: "google-gemini-v1", index: 0 }
  return { openaiCompatible: { reasoning_details: [seal] } }
}

function answerTools(prompt: Prompt) {
  for (let index = prompt.length - 1; index > 0; index--) {
    if (prompt[index]!.role === "user" && prompt[index - 1]!.role === "tool")
      prompt.splice(index, 0, { role: "assistant", content: [{ type: "text", text: "I see." }] })
  }
}

/** Some models make up names that no provider takes back. */
const sendable = (toolName: string) => toolName.replace(/[^\w-]/g, "_").slice(0, 64) || "unknown"

/** Some endpoints take the words of a message only as one text, and some refuse an empty one. */
function joinTexts(parts: UserParts): UserParts {
  const joined: UserParts = []
  for (const part of parts) {
    const last = joined.at(-1)
    if (part.type !== "text") joined.push(part)
    else if (last?.type === "text") last.text += `\n\n${part.text}`
    else if (part.text.trim()) joined.push(part)
  }
  return joined.length ? joined : [{ type: "text", text: "(nothing)" }]
}

const textOf = (message: RequestMessage) =>
  message.content.flatMap(block => (block.type === "text" ? [block.text] : [])).join("\n")

function whyHidden({ takesImages }: Reader, next?: RequestMessage["role"]): string | undefined {
  if (!takesImages) return "which this model cannot see"
  // No reply came. If that was for a picture, the provider would refuse each later request with it too.
  return next === "user" ? "which the tool read can show again" : undefined
}

/** With `hidden` in place of a picture, when there is a reason not to send it. */
async function userParts(blocks: (TextBlock | ImageBlock)[], hidden?: string): Promise<UserParts> {
  const parts = blocks.map(async (block): Promise<UserParts[number]> => {
    if (block.type === "text") return { type: "text", text: block.text.toWellFormed() }
    const picture = hidden ? undefined : await readPicture(block).catch(() => undefined)
    if (!picture) return { type: "text", text: `[Picture ${block.path}, ${hidden ?? "which is gone"}]` }
    return { type: "file", mediaType: picture.mediaType, data: { type: "data", data: picture.data } }
  })
  return await Promise.all(parts)
}

/**
 * Thoughts and the provider's notes go back only within the turn at work, and only to the model that had them:
 * some providers insist on them there, and others refuse foreign or old ones. Those that want it otherwise say so.
 */
function assistantParts(
  message: AssistantMessage,
  { provider, id }: Reader,
  habits: Set<Habit>,
  isCurrent: boolean,
): AssistantParts {
  const isWanted = !habits.has("noThoughts") && (isCurrent || habits.has("allThoughts"))
  const isOwn = isWanted && message.provider === provider && message.model === id
  return message.content.flatMap((block): AssistantParts => {
    if (block.type === "text")
      return block.text.trim() ? [{ type: "text", text: block.text.toWellFormed() }] : []
    const notes = isOwn && block.providerOptions ? { providerOptions: block.providerOptions as never } : {}
    if (block.type === "thinking")
      return isOwn ? [{ type: "reasoning", text: block.thinking.toWellFormed(), ...notes }] : []
    return [
      {
        type: "tool-call",
        toolCallId: block.id,
        toolName: sendable(block.name),
        input: block.arguments,
        ...notes,
      },
    ]
  })
}
