import { parseResponse } from "../parse-error.ts"

type Line = {
  error?: string
  done?: boolean
  done_reason?: string
  prompt_eval_count?: number
  eval_count?: number
  message?: {
    content?: string
    thinking?: string
    tool_calls?: { function: { name: string; arguments: object } }[]
  }
}

/** Converts Ollama's response, a line of JSON for each piece, to the events that OpenAI sends. */
export function toEvents(): TransformStream<string, string> {
  let rest = ""
  let callCount = 0
  const eventOf = ({ error, message, done, ...end }: Line) => {
    if (error) return { error: { message: error } }
    const tool_calls = message?.tool_calls?.map(({ function: { name, arguments: given } }) => ({
      index: callCount++,
      function: { name, arguments: JSON.stringify(given) },
    }))
    const delta = { content: message?.content, reasoning_content: message?.thinking, tool_calls }
    const { done_reason = "stop", prompt_eval_count: input, eval_count: output = 0 } = end
    return {
      choices: [{ index: 0, delta, finish_reason: done ? done_reason : null }],
      // Older versions omit the prompt's tokens if they are cached from the last request. Half a count is worse than
      // none.
      ...(input && {
        usage: { prompt_tokens: input, completion_tokens: output, total_tokens: input + output },
      }),
    }
  }
  const enqueueEvent = (line: string, to: TransformStreamDefaultController<string>) => {
    const read = parseResponse(line) as Line | undefined
    if (read) to.enqueue(`data: ${JSON.stringify(eventOf(read))}\n\n`)
  }
  return new TransformStream({
    transform(piece, to) {
      const lines = (rest + piece).split("\n")
      rest = lines.pop()!
      for (const line of lines) enqueueEvent(line, to)
    },
    flush: to => enqueueEvent(rest, to),
  })
}
