/**
 * Makes plain chunk objects with a single choice at index 0. `text` returns an array with one
 * chunk per word, the other functions one chunk each.
 */
const usage = { prompt_tokens: 10, completion_tokens: 5, total_tokens: 15 }

/** Builds the chunks of a streamed reply in the format of OpenAI's chat completions. */
export const completion = {
  text: (...words: string[]) =>
    words.map(content => ({ id: "c", choices: [{ index: 0, delta: { content } }] })),
  thought: (text: string) => ({ id: "c", choices: [{ index: 0, delta: { reasoning_content: text } }] }),
  call: (index: number, part: { id?: string; name?: string; arguments?: string }) => {
    const { id, ...call } = part
    // Only the piece with an `id` gets a `type`. Later pieces repeat the `index` and add to
    // `arguments`.
    const tool = { index, ...(id && { id, type: "function" }), function: call }
    return { id: "c", choices: [{ index: 0, delta: { tool_calls: [tool] } }] }
  },
  end: (reason = "stop", withUsage = true) => ({
    id: "c",
    choices: [{ index: 0, delta: {}, finish_reason: reason }],
    ...(withUsage && { usage }),
  }),
}
