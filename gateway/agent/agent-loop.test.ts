import { expect, test } from "vitest"
import { chatEvents, chatKey, lastText, messages, prompt, send, startWithProvider } from "../testing/chat.ts"
import { completion, type ReceivedRequest } from "../testing/provider.ts"

const { text, thought, end } = completion

const endOf = (reason: string, tokens: number) => ({
  ...end(reason),
  usage: { prompt_tokens: 1700, completion_tokens: tokens - 1700, total_tokens: tokens },
})
const thinks = (tokens: number) => ({ events: [thought("Hmm"), endOf("length", tokens)] })
const says = (words: string) => ({ events: [...text(words), endOf("stop", 2000)] })
const isSummary = ({ body }: ReceivedRequest) => !body.tools

test.each([
  ["its small window is full: older messages are summed up", 4096, 1],
  ["the limit of a reply is reached: nothing is", 60_000, 0],
])("a model that thinks until %s", async (_, tokens, summaries) => {
  const script = [says("Hi"), thinks(tokens), ...(summaries ? [says("They met")] : []), says("Here it is")]
  const { gateway, provider } = await startWithProvider(script)
  await prompt(gateway, "Hello")
  expect(await prompt(gateway, "And?")).toEqual({ stopReason: "end_turn" })
  expect(lastText(gateway)).toBe("Here it is")
  expect(provider.requests.filter(isSummary)).toHaveLength(summaries)
  expect(provider.requests.at(-1)!.body.messages.at(-1).content).toContain("Think only briefly")
})

test("a summary that fails leaves the model its other tries", async () => {
  const refused = { status: 400, message: "No summaries here" }
  const { gateway } = await startWithProvider([says("Hi"), thinks(4096), refused, says("Here it is")])
  await prompt(gateway, "Hello")
  expect(await prompt(gateway, "And?")).toEqual({ stopReason: "end_turn" })
  expect(lastText(gateway)).toBe("Here it is")
})

test("a model that does nothing but think is not asked for long", async () => {
  const { gateway, provider } = await startWithProvider([thinks(4096)])
  await send(gateway, "Hello")
  expect(provider.requests).toHaveLength(3)
  expect(chatEvents(gateway).at(-1).errorMessage).toMatch(
    /^The model thought until it reached its output limit, 3 times/,
  )
})

test("a model that can't use tools is told of once in a chat, there and when it is opened again", async () => {
  const refuses = { status: 400, message: "large does not support tools" }
  const { gateway, provider } = await startWithProvider([refuses, says("Done! I have sorted your files.")])
  await send(gateway, "Sort my files")
  provider.play(refuses, says("Done again!"))
  await send(gateway, "And now?")
  const shown = messages(gateway).map(({ onlyTalks }) => Boolean(onlyTalks))
  expect(shown).toEqual([false, true, false, false])
  const history = await gateway.call("chat.history", { sessionKey: chatKey })
  expect(history.messages.map((one: { onlyTalks?: true }) => Boolean(one.onlyTalks))).toEqual(shown)
})

test("a model that repeats itself up to its limit is not asked to go on", async () => {
  const again = { events: [...text("It is 42. ".repeat(400)), endOf("length", 4096)] }
  const { gateway, provider } = await startWithProvider([again])
  await send(gateway, "Hello")
  expect(provider.requests).toHaveLength(1)
  expect(chatEvents(gateway).at(-1).errorMessage).toMatch(/^The model repeated itself/)
})

test("a model that ends in the middle of its work without a word is asked once more", async () => {
  const works = { says: [{ call: "list" }] }
  const nothing = { events: [endOf("stop", 1800)] }
  const { gateway, provider } = await startWithProvider([works, nothing, says("Listed")])
  await send(gateway, "Look")
  expect(lastText(gateway)).toBe("Listed")
  provider.play(works, nothing)
  await send(gateway, "Look again")
  expect(provider.requests).toHaveLength(6)
  expect(chatEvents(gateway).at(-1).state).toBe("final")
})
