import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { chatKey, messages, prompt, start, startWithProvider } from "../testing/chat.ts"
import { completion, type ReceivedRequest, type startProvider } from "../testing/provider.ts"
import type { Sent } from "../testing/socket.ts"

const { text, thought, call, end } = completion
const says = (words: string, withUsage?: boolean) => ({ events: [...text(words), end("stop", withUsage)] })
const tooLong = { status: 400, message: "prompt is too long: 300000 tokens > 100000 maximum" }

const isSummary = ({ body }: ReceivedRequest) => !body.tools
const facts = (json: string) => [...new Set(json.match(/Question \d+/g))]

/** A model with a context window of `window` characters. Its long summaries repeat every question that it was sent. */
const modelWith = (window: number) => (asked: ReceivedRequest) => {
  const sent = JSON.stringify(asked.body.messages)
  if (sent.length > window) return tooLong
  return says(isSummary(asked) ? facts(sent).join(` ${"and ".repeat(50)}`) : "Go on")
}

/** Starts a gateway that already has a chat with `count` questions and long answers. */
async function startWithHistory(count: number, script: Parameters<typeof startProvider>, entry: object = {}) {
  const { gateway: first, provider, configWith } = await startWithProvider(script, entry)
  await first.end()
  const sessions = join(first.home, ".brantlix/agents/main/sessions")
  const record = (id: string, role: string, words: string) => {
    const message = { role, id, timestamp: 1, content: [{ type: "text", text: words }], stopReason: "stop" }
    return `${JSON.stringify({ type: "message", id, timestamp: "2026-01-01T00:00:00Z", message })}\n`
  }
  const turns = Array.from({ length: count }, (_, index) =>
    [
      record(`q${index}`, "user", `Question ${index}`),
      record(`a${index}`, "assistant", "word ".repeat(700)),
    ].join(""),
  )
  mkdirSync(sessions, { recursive: true })
  writeFileSync(join(sessions, "old.jsonl"), turns.join(""))
  const index = { [chatKey]: { sessionId: "old", sessionFile: "old.jsonl", updatedAt: 1 } }
  writeFileSync(join(sessions, "sessions.json"), JSON.stringify(index))
  const gateway = await start({ home: first.home, config: configWith({}) })
  const sizes = () => provider.requests.map(({ body }) => JSON.stringify(body.messages).length)
  return { gateway, provider, sizes }
}

const lines = (gateway: { events: Sent[] }) =>
  gateway.events.flatMap(({ payload }) =>
    payload.update?.sessionUpdate === "summary" ? [payload.update.messageId] : [],
  )

test.each([
  ["fits as a text", 150_000, 1],
  ["is too long even to be summed up at once", 60_000, 4],
])("a chat that %s goes on with all that was said in it, twice", async (_, window, parts) => {
  const { gateway, provider } = await startWithHistory(40, [tooLong, modelWith(window)])
  await prompt(gateway, "Next")
  const taken = provider.requests.filter(
    asked => isSummary(asked) && JSON.stringify(asked.body.messages).length <= window,
  )
  expect(taken).toHaveLength(parts)
  expect(facts(JSON.stringify(provider.requests.at(-1)!.body))).toHaveLength(40)

  provider.play(tooLong, says("They counted further"), says("Go on"))
  await prompt(gateway, `Question 40 ${"word ".repeat(5000)}`)
  expect(facts(JSON.stringify(provider.requests.at(-2)!.body))).toHaveLength(41)
  expect(JSON.stringify(provider.requests.at(-1)!.body)).toContain("They counted further")
})

test("a summary is waited for while the model is busy, and made in parts when there was no room for it", async () => {
  const busy = { status: 529, message: "Overloaded" }
  const cut = { events: [...text("They cou"), end("length")] }
  const script = [tooLong, busy, cut, says("They counted"), busy, says("They slept"), says("Go on")]
  const { gateway, provider } = await startWithHistory(40, script)
  await prompt(gateway, "Next")
  const [summary] = provider.requests.at(-1)!.body.messages.slice(1)
  expect(summary.content).toMatch(/They counted\s+They slept\s+Next$/)
})

test("who stops a chat does not wait for its summary", async () => {
  const busy = { status: 529, message: "Overloaded", headers: { "retry-after": "60" } }
  const { gateway, provider } = await startWithHistory(40, [tooLong, busy])
  const asked = prompt(gateway, "Next")
  await gateway.event("agent", payload => JSON.stringify(payload).includes("wait: 60 s"))
  await gateway.call("acp.cancel", { sessionKey: chatKey })
  expect(await asked).toMatchObject({ stopReason: "cancelled" })
  expect(provider.requests).toHaveLength(2)
})

test("a long task is kept word for word while the work on it is summed up", async () => {
  const read = { index: 0, id: "1", name: "read", arguments: '{"path":"long.txt"}' }
  const works = { events: [call(0, read), end("tool_calls")] }
  const { gateway, provider } = await startWithHistory(0, [works, tooLong, says("Read"), says("Done")])
  writeFileSync(join(gateway.home, "long.txt"), "word\n".repeat(10_000))
  const task = `${"Please. ".repeat(700)}The key is under the mat.${" Thank you.".repeat(700)}`
  await prompt(gateway, task)
  expect(provider.requests.at(-1)!.body.messages.at(-1).content).toContain(task)
})

test("after a summary in the middle of its work the agent still knows the files that came with the task", async () => {
  const works = { says: [{ call: "list" }] }
  const { gateway, provider } = await startWithHistory(0, [works, tooLong, says("Listed"), says("Done")])
  await gateway.call("acp.create", { sessionKey: chatKey, cwd: gateway.home })
  const file = { uri: "/sent/07c2.txt", name: "letter.txt", _meta: { tarvo: { stagingId: "1" } } }
  const task = [
    { type: "text", text: "Correct it" },
    { type: "resource_link", ...file },
  ]
  await gateway.call("acp.prompt", { sessionKey: chatKey, messageId: "a", prompt: task })
  const [, summary] = provider.requests.at(-1)!.body.messages
  expect(summary.content).toMatch(/Listed.*Correct it.*07c2.txt is "letter.txt"/s)
})

test.each([
  ["words", { events: [...text("They counted ", "and ".repeat(5000)), end("length")] }, /They counted/],
  ["thoughts", { events: [thought("Well"), end("length")] }, /Question 0.*left out.*Next/s],
])("a chat goes on when the %s of its summary find no end", async (_, endless, known) => {
  const { gateway, provider, sizes } = await startWithHistory(40, [
    tooLong,
    endless,
    endless,
    endless,
    says("Go on"),
  ])
  await prompt(gateway, "Next")
  expect(sizes()).toHaveLength(5)
  expect(provider.requests.at(-1)!.body.messages[1].content).toMatch(known)
  expect(sizes()[4]).toBeLessThan(25_000)
})

test("the first reply that goes by a summary says so", async () => {
  const script = [tooLong, says("They counted"), says("Go on"), says("And on")]
  const { gateway } = await startWithHistory(40, script)
  await prompt(gateway, "Next")
  await prompt(gateway, "Further")
  const [reply, further] = messages(gateway).filter(one => one.content[0].text.endsWith("on"))
  expect([reply.afterSummary, further.afterSummary]).toEqual([true, undefined])
  expect(lines(gateway)).toEqual([reply.id])
  // The note is also there when the chat is opened again.
  gateway.events.length = 0
  await gateway.call("acp.load", { sessionKey: chatKey, cwd: gateway.home })
  expect(lines(gateway)).toEqual([reply.id])
})

test("a model that refuses even a short text has its words told, and nothing is learned from that", async () => {
  const { gateway, provider, sizes } = await startWithHistory(40, [tooLong])
  await expect(prompt(gateway, "Next")).rejects.toThrow("prompt is too long: 300000 tokens > 100000 maximum")
  expect(sizes().at(-1)).toBeLessThan(5000)
  const tries = sizes().length
  provider.play(says("Here I am"))
  await prompt(gateway, "Next")
  expect(sizes()).toHaveLength(tries + 1)
})

test("the limit that was found is not run into again", async () => {
  const words = ["They counted", "They slept", "Go on", "I see", "They looked", "Done"]
  const answers = words.map(one => says(one, false))
  const { gateway, provider } = await startWithHistory(40, [tooLong, tooLong, ...answers])
  await prompt(gateway, "Next")
  await prompt(gateway, "word ".repeat(25_000))
  await prompt(gateway, "And?")
  const kinds = provider.requests.map(asked => (isSummary(asked) ? "summary" : "reply"))
  expect(kinds.join(" ")).toBe("reply summary summary summary reply reply summary reply")
})

test("without a count of tokens a chat is summed up by its length", async () => {
  const { gateway, sizes } = await startWithHistory(40, [says("They counted", false), says("Go on", false)], {
    models: [{ id: "large", contextWindow: 40_000 }],
  })
  await prompt(gateway, "Next")
  expect(sizes()).toHaveLength(2)
  expect(sizes()[1]).toBeLessThan(20_000)
})

test("a long prompt that was refused for another reason is sent whole when it is repeated", async () => {
  const models = [{ id: "large", contextWindow: 40_000 }]
  const refusal = { status: 402, message: "No credit left" }
  const { gateway, provider } = await startWithProvider([refusal, says("I see")], { models })
  const log = "word ".repeat(20_000).trim()
  await expect(prompt(gateway, log, "log")).rejects.toThrow("No credit left")
  await prompt(gateway, log, "log")
  expect(provider.requests.map(({ body }) => body.messages.at(-1).content)).toEqual([log, log])
})
