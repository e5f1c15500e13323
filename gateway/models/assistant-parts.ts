import type { AssistantMessage } from "../protocol/messages.ts"
import type { CallOptions } from "./language-model.ts"
import type { TargetModel } from "./to-prompt.ts"

type Parts = Extract<CallOptions["prompt"][number], { role: "assistant" }>["content"]

/**
 * Converts a reply to the SDK's format. Reasoning and provider metadata, such as signatures, are sent back only during
 * the current turn and only to the model that produced them: some providers require them there, others reject foreign
 * or old ones. `quirks` holds the exceptions.
 */
export function assistantParts(
  message: AssistantMessage,
  { provider, id, quirks }: TargetModel,
  isCurrent: boolean,
): Parts {
  const acceptsReasoning = !quirks.has("noReasoning") && (isCurrent || quirks.has("allReasoning"))
  const isOwn = acceptsReasoning && message.provider === provider && message.model === id
  const parts = message.content.flatMap((block): Parts => {
    if (block.type === "text")
      return block.text.trim() ? [{ type: "text", text: block.text.toWellFormed() }] : []
    const metadata = isOwn && block.providerOptions ? { providerOptions: block.providerOptions as never } : {}
    if (block.type === "thinking")
      return isOwn && (block.thinking.trim() || block.providerOptions)
        ? [{ type: "reasoning", text: block.thinking.toWellFormed(), ...metadata }]
        : []
    if (quirks.has("callsAsText")) {
      const { name, arguments: input, asText } = block
      // In a format that `textToolCalls` finds, since the model will write its own calls like this.
      return asText ? [] : [{ type: "text", text: `\n${JSON.stringify({ name, arguments: input })}` }]
    }
    const call = { toolCallId: block.id, toolName: toValidToolName(block.name), input: block.arguments }
    return [{ type: "tool-call", ...call, ...metadata }]
  })
  // Providers reject reasoning at the end of a message, which a truncated call leaves behind.
  const trimmed = parts.slice(0, parts.findLastIndex(part => part.type !== "reasoning") + 1)
  if (trimmed.length && quirks.has("textWithCalls") && !trimmed.some(part => part.type === "text"))
    trimmed.unshift({ type: "text", text: " " })
  return trimmed.length && quirks.has("allReasoning") ? withReasoning(trimmed) : trimmed
}

/**
 * Adds reasoning if there is none, and an empty signature where one is missing: the SDK drops reasoning without it, and
 * not every service with Anthropic's API sends one.
 */
function withReasoning(parts: Parts): Parts {
  const hasThought = parts.some(part => part.type === "reasoning" && part.text)
  const all: Parts = hasThought ? parts : [{ type: "reasoning", text: " " }, ...parts]
  return all.map(part =>
    part.type === "reasoning"
      ? { ...part, providerOptions: { anthropic: { signature: "" }, ...part.providerOptions } }
      : part,
  )
}

/** Replaces the characters that every provider rejects: some models invent such names. */
export const toValidToolName = (toolName: string) =>
  toolName.replace(/^[^a-z_]|[^\w-]/gi, "_").slice(0, 64) || "unknown"
