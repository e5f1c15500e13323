import type { AssistantMessage } from "../protocol/messages.ts"
import type { CallOptions } from "./language-model.ts"
import type { Reader } from "./to-prompt.ts"

type Parts = Extract<CallOptions["prompt"][number], { role: "assistant" }>["content"]

/**
 * Reasoning and provider metadata, such as signatures, are sent back only during the current turn and only to the model
 * that produced them: some providers require them there, others reject foreign or old ones. `quirks` holds the
 * exceptions.
 */
export function assistantParts(
  message: AssistantMessage,
  { provider, id, quirks }: Reader,
  isCurrent: boolean,
): Parts {
  const isWanted = !quirks.has("noReasoning") && (isCurrent || quirks.has("allReasoning"))
  const isOwn = isWanted && message.provider === provider && message.model === id
  const parts = message.content.flatMap((block): Parts => {
    if (block.type === "text")
      return block.text.trim() ? [{ type: "text", text: block.text.toWellFormed() }] : []
    const notes = isOwn && block.providerOptions ? { providerOptions: block.providerOptions as never } : {}
    if (block.type === "thinking")
      return isOwn && (block.thinking.trim() || block.providerOptions)
        ? [{ type: "reasoning", text: block.thinking.toWellFormed(), ...notes }]
        : []
    const call = { toolCallId: block.id, toolName: sendable(block.name), input: block.arguments }
    return [{ type: "tool-call", ...call, ...notes }]
  })
  // Providers reject reasoning at the end of a message, which a truncated call leaves behind.
  const whole = parts.slice(0, parts.findLastIndex(part => part.type !== "reasoning") + 1)
  return whole.length && quirks.has("allReasoning") ? withThought(whole) : whole
}

/** The SDK drops reasoning without a signature, and not every service with Anthropic's API sends one. */
function withThought(parts: Parts): Parts {
  const hasThought = parts.some(part => part.type === "reasoning" && part.text)
  const all: Parts = hasThought ? parts : [{ type: "reasoning", text: " " }, ...parts]
  return all.map(part =>
    part.type === "reasoning"
      ? { ...part, providerOptions: { anthropic: { signature: "" }, ...part.providerOptions } }
      : part,
  )
}

/** Some models invent tool names that every provider rejects. */
export const sendable = (toolName: string) =>
  toolName.replace(/^[^a-z_]|[^\w-]/gi, "_").slice(0, 64) || "unknown"
