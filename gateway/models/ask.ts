import { type Model, ModelError } from "./model.ts"

/** The answer was truncated: a question that just fits leaves hardly any of the context window. */
export class TruncatedAnswer extends ModelError {
  answer: string

  constructor(provider: string, answer: string) {
    super("other", `${provider} had no room for its whole answer`)
    this.answer = answer.trim()
  }
}

/** Asks a single question outside of any chat. */
export async function ask(
  model: Model,
  instructions: string,
  text: string,
  signal: AbortSignal,
): Promise<string> {
  const content = [{ type: "text" as const, text }]
  const messages = [{ role: "user" as const, id: "question", timestamp: 0, content }]
  let answer = ""
  for await (const part of model.reply({ instructions, messages, tools: [] }, signal)) {
    if (part.type === "text") answer += part.delta
    if (part.type === "finished" && part.stopReason === "length")
      throw new TruncatedAnswer(model.provider, answer)
  }
  if (!answer.trim()) throw new ModelError("other", `${model.provider} gave an empty reply`)
  return answer.trim()
}
