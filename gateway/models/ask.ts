import { type Model, ModelError } from "./model.ts"

/** The reply was truncated: a prompt that just fits leaves hardly any of the context window. */
export class TruncatedReply extends ModelError {
  text: string

  constructor(provider: string, reply: string) {
    super("other", `${provider} had no room for its whole answer`)
    this.text = reply.trim()
  }
}

/** Sends a single prompt outside of any chat, and returns the reply. */
export async function ask(
  model: Model,
  instructions: string,
  text: string,
  signal: AbortSignal,
): Promise<string> {
  const content = [{ type: "text" as const, text }]
  const messages = [{ role: "user" as const, id: "prompt", timestamp: 0, content }]
  let reply = ""
  for await (const part of model.reply({ instructions, messages, tools: [] }, signal)) {
    if (part.type === "text") reply += part.delta
    if (part.type === "finished" && part.stopReason === "length")
      throw new TruncatedReply(model.provider, reply)
  }
  if (!reply.trim()) throw new ModelError("other", `${model.provider} gave an empty reply`)
  return reply.trim()
}
