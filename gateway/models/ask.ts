import type { Model } from "./model.ts"

/** One question outside of any chat. Answers the text alone, "" when there is none. */
export async function ask(
  model: Model,
  instructions: string,
  text: string,
  signal: AbortSignal,
): Promise<string> {
  const content = [{ type: "text" as const, text }]
  const messages = [{ role: "user" as const, id: "question", timestamp: 0, content }]
  let answer = ""
  for await (const part of model.reply({ instructions, messages, tools: [] }, signal))
    if (part.type === "text") answer += part.delta
  return answer.trim()
}
