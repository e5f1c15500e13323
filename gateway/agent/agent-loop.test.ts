import { expect, test } from "vitest"
import { chatEvents, chatKey, lastText, messages, prompt, send, startWithProvider } from "../testing/chat.ts"
import { completion, type ReceivedRequest } from "../testing/provider.ts"

const { text, thought, end } = completion

const endOf = (reason: string, tokens: number) => ({
  ...end(reason),
  usage: { prompt_tokens: 1700, completion_tokens: tokens - 1700, total_tokens: tokens },
})
const reasoningReply = (tokens: number) => ({ events: [thought("Hmm"), endOf("length", tokens)] })
const textReply = (words: string) => ({ events: [...text(words), endOf("stop", 2000)] })
const isSummary = ({ body }: ReceivedRequest) => !body.tools

test.each([
  ["fills a small context window triggers compaction", 4096, 1],
  ["only reaches the output limit doesn't trigger compaction", 60_000, 0],
])("reasoning that %s", async (_, tokens, summaries) => {
  const script = [
    textReply("Hi"),
    reasoningReply(tokens),
    ...(summaries ? [textReply("They met")] : []),
    textReply("Here it is"),
  ]
  const { gateway, provider } = await startWithProvider(script)
  await prompt(gateway, "Hello")
  expect(await prompt(gateway, "And?")).toEqual({ stopReason: "end_turn" })
  expect(lastText(gateway)).toBe("Here it is")
  expect(provider.requests.filter(isSummary)).toHaveLength(summaries)
  expect(provider.requests.at(-1)!.body.messages.at(-1).content).toContain("Think only briefly")
})

test("after a failed compaction the model is still retried", async () => {
  const refused = { status: 400, message: "No summaries here" }
  const { gateway } = await startWithProvider([
    textReply("Hi"),
    reasoningReply(4096),
    refused,
    textReply("Here it is"),
  ])
  await prompt(gateway, "Hello")
  expect(await prompt(gateway, "And?")).toEqual({ stopReason: "end_turn" })
  expect(lastText(gateway)).toBe("Here it is")
})

test("a model that only reasons up to its output limit is given up after 3 tries", async () => {
  const { gateway, provider } = await startWithProvider([reasoningReply(4096)])
  await send(gateway, "Hello")
  expect(provider.requests).toHaveLength(3)
  expect(chatEvents(gateway).at(-1).errorMessage).toMatch(
    /^The model thought until it reached its output limit, 3 times/,
  )
})

test("only the first reply without tool support is marked, also in the chat's history", async () => {
  const refusal = { status: 400, message: "large does not support tools" }
  const { gateway, provider } = await startWithProvider([
    refusal,
    textReply("Done! I have sorted your files."),
  ])
  await send(gateway, "Sort my files")
  provider.play(refusal, textReply("Done again!"))
  await send(gateway, "And now?")
  const shown = messages(gateway).map(({ onlyTalks }) => Boolean(onlyTalks))
  expect(shown).toEqual([false, true, false, false])
  const history = await gateway.call("chat.history", { sessionKey: chatKey })
  expect(history.messages.map((one: { onlyTalks?: true }) => Boolean(one.onlyTalks))).toEqual(shown)
})

test("a reply that repeats itself up to the output limit isn't continued", async () => {
  const again = { events: [...text("It is 42. ".repeat(400)), endOf("length", 4096)] }
  const { gateway, provider } = await startWithProvider([again])
  await send(gateway, "Hello")
  expect(provider.requests).toHaveLength(1)
  expect(chatEvents(gateway).at(-1).errorMessage).toMatch(/^The model repeated itself/)
})

test("an empty reply after a tool call is retried once", async () => {
  const listCall = { says: [{ call: "list" }] }
  const nothing = { events: [endOf("stop", 1800)] }
  const { gateway, provider } = await startWithProvider([listCall, nothing, textReply("Listed")])
  await send(gateway, "Look")
  expect(lastText(gateway)).toBe("Listed")
  provider.play(listCall, nothing)
  await send(gateway, "Look again")
  expect(provider.requests).toHaveLength(6)
  expect(chatEvents(gateway).at(-1).state).toBe("final")
})
