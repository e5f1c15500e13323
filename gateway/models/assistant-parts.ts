import type { AssistantMessage } from "../protocol/messages.ts"
import type { CallOptions } from "./language-model.ts"
import type { Reader } from "./to-prompt.ts"

type Parts = Extract<CallOptions["prompt"][number], { role: "assistant" }>["content"]

/**
 * Thoughts and the provider's notes go back only within the turn at work, and only to the model that had them:
 * some providers insist on them there, and others refuse foreign or old ones. Those that want it otherwise say so.
 */
export function assistantParts(
  message: AssistantMessage,
  { provider, id, habits }: Reader,
  isCurrent: boolean,
): Parts {
  const isWanted = !habits.has("noThoughts") && (isCurrent || habits.has("allThoughts"))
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
  // Providers refuse a thought that nothing follows, which a call that was cut leaves behind.
  const whole = parts.slice(0, parts.findLastIndex(part => part.type !== "reasoning") + 1)
  return whole.length && habits.has("allThoughts") ? withThought(whole) : whole
}

/** Services that speak as Anthropic get a thought only with a signature, and not all of them give one. */
function withThought(parts: Parts): Parts {
  const hasThought = parts.some(part => part.type === "reasoning" && part.text)
  const all: Parts = hasThought ? parts : [{ type: "reasoning", text: " " }, ...parts]
  return all.map(part =>
    part.type === "reasoning"
      ? { ...part, providerOptions: { anthropic: { signature: "" }, ...part.providerOptions } }
      : part,
  )
}

/** Some models make up names that no provider takes back. */
export const sendable = (toolName: string) =>
  toolName.replace(/^[^a-z_]|[^\w-]/gi, "_").slice(0, 64) || "unknown"
