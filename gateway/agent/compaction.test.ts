import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { chatKey, messages, prompt, start, startWithProvider } from "../testing/chat.ts"
import { completion, type ReceivedRequest, type startProvider } from "../testing/provider.ts"
import type { Sent } from "../testing/socket.ts"

const { text, thought, call, end } = completion
const textReply = (words: string, withUsage?: boolean) => ({
  events: [...text(words), end("stop", withUsage)],
})
const tooLong = { status: 400, message: "prompt is too long: 300000 tokens > 100000 maximum" }

const isSummary = ({ body }: ReceivedRequest) => !body.tools
const questionsIn = (json: string) => [...new Set(json.match(/Question \d+/g))]

/** A model with a context window of `window` characters. Its long summaries repeat every prompt that it was sent. */
const modelWith = (window: number) => (asked: ReceivedRequest) => {
  const sent = JSON.stringify(asked.body.messages)
  if (sent.length > window) return tooLong
  return textReply(isSummary(asked) ? questionsIn(sent).join(` ${"and ".repeat(50)}`) : "Go on")
}

/** Starts a gateway that already has a chat with `count` prompts and long replies. */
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

const summaryNotes = (gateway: { events: Sent[] }) =>
  gateway.events.flatMap(({ payload }) =>
    payload.update?.sessionUpdate === "summary" ? [payload.update.messageId] : [],
  )

test.each([
  ["fits into one request", 150_000, 1],
  ["needs several requests", 60_000, 4],
])("compacting a chat that %s keeps every question, also the second time", async (_, window, parts) => {
  const { gateway, provider } = await startWithHistory(40, [tooLong, modelWith(window)])
  await prompt(gateway, "Next")
  const taken = provider.requests.filter(
    asked => isSummary(asked) && JSON.stringify(asked.body.messages).length <= window,
  )
  expect(taken).toHaveLength(parts)
  expect(questionsIn(JSON.stringify(provider.requests.at(-1)!.body))).toHaveLength(40)

  provider.play(tooLong, textReply("They counted further"), textReply("Go on"))
  await prompt(gateway, `Question 40 ${"word ".repeat(5000)}`)
  expect(questionsIn(JSON.stringify(provider.requests.at(-2)!.body))).toHaveLength(41)
  expect(JSON.stringify(provider.requests.at(-1)!.body)).toContain("They counted further")
})

test("compaction retries an overloaded model, and splits the chat after a truncated summary", async () => {
  const busy = { status: 529, message: "Overloaded" }
  const truncated = { events: [...text("They cou"), end("length")] }
  const script = [
    tooLong,
    busy,
    truncated,
    textReply("They counted"),
    busy,
    textReply("They slept"),
    textReply("Go on"),
  ]
  const { gateway, provider } = await startWithHistory(40, script)
  await prompt(gateway, "Next")
  const [summary] = provider.requests.at(-1)!.body.messages.slice(1)
  expect(summary.content).toMatch(/They counted\s+They slept\s+Next$/)
})

test("stopping a chat doesn't wait for its summary", async () => {
  const busy = { status: 529, message: "Overloaded", headers: { "retry-after": "60" } }
  const { gateway, provider } = await startWithHistory(40, [tooLong, busy])
  const asked = prompt(gateway, "Next")
  await gateway.event("agent", payload => JSON.stringify(payload).includes("wait: 60 s"))
  await gateway.call("acp.cancel", { sessionKey: chatKey })
  expect(await asked).toMatchObject({ stopReason: "cancelled" })
  expect(provider.requests).toHaveLength(2)
})

test.each([0, 40])("compaction during a task keeps its text verbatim, after %s turns", async count => {
  const read = { index: 0, id: "1", name: "read", arguments: '{"path":"long.txt"}' }
  const readCall = { events: [call(0, read), end("tool_calls")] }
  const { gateway, provider } = await startWithHistory(count, [
    readCall,
    tooLong,
    textReply("Read"),
    textReply("Done"),
  ])
  writeFileSync(join(gateway.home, "long.txt"), "word\n".repeat(10_000))
  const task = `${"Please. ".repeat(700)}The key is under the mat.${" Thank you.".repeat(700)}`
  await prompt(gateway, task)
  expect(JSON.stringify(provider.requests.at(-1)!.body.messages)).toContain(task)
})

test("compaction during a task keeps the names of its attached files", async () => {
  const listCall = { says: [{ call: "list" }] }
  const { gateway, provider } = await startWithHistory(0, [
    listCall,
    tooLong,
    textReply("Listed"),
    textReply("Done"),
  ])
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

test("compaction during a task tells which pictures the model hasn't seen", async () => {
  const look = (path: string) => ({ says: [{ call: "read", input: { path } }] })
  const { gateway, provider } = await startWithHistory(0, [
    look("a.png"),
    look("b.png"),
    tooLong,
    textReply("Seen"),
    textReply("Done"),
  ])
  await gateway.call("acp.create", { sessionKey: chatKey, cwd: gateway.home })
  for (const name of ["a.png", "b.png"]) writeFileSync(join(gateway.home, name), "")
  await prompt(gateway, "Which of them shows a cat?")
  const asked = JSON.stringify(provider.requests.find(isSummary)!.body.messages)
  expect(asked.match(/\w+\.png: not looked at yet/g)).toEqual(["b.png: not looked at yet"])
})

test.each([
  ["text", { events: [...text("They counted ", "and ".repeat(5000)), end("length")] }, /They counted/],
  ["reasoning", { events: [thought("Well"), end("length")] }, /Question 0.*left out.*Next/s],
])("a chat continues when the %s of each summary reaches the output limit", async (_, endless, known) => {
  const { gateway, provider, sizes } = await startWithHistory(40, [
    tooLong,
    endless,
    endless,
    endless,
    textReply("Go on"),
  ])
  await prompt(gateway, "Next")
  expect(sizes()).toHaveLength(5)
  expect(provider.requests.at(-1)!.body.messages[1].content).toMatch(known)
  expect(sizes()[4]).toBeLessThan(25_000)
})

test("only the first reply after compaction is marked, also when the chat is reopened", async () => {
  const script = [tooLong, textReply("They counted"), textReply("Go on"), textReply("And on")]
  const { gateway } = await startWithHistory(40, script)
  await prompt(gateway, "Next")
  await prompt(gateway, "Further")
  const [reply, further] = messages(gateway).filter(one => one.content[0].text.endsWith("on"))
  expect([reply.afterSummary, further.afterSummary]).toEqual([true, undefined])
  expect(summaryNotes(gateway)).toEqual([reply.id])
  // The note is also there when the chat is opened again.
  gateway.events.length = 0
  await gateway.call("acp.load", { sessionKey: chatKey, cwd: gateway.home })
  expect(summaryNotes(gateway)).toEqual([reply.id])
})

test("if even a short prompt is rejected as too long, its error is shown and no limit is cached", async () => {
  const { gateway, provider, sizes } = await startWithHistory(40, [tooLong])
  await expect(prompt(gateway, "Next")).rejects.toThrow("prompt is too long: 300000 tokens > 100000 maximum")
  expect(sizes().at(-1)).toBeLessThan(5000)
  const tries = sizes().length
  provider.play(textReply("Here I am"))
  await prompt(gateway, "Next")
  expect(sizes()).toHaveLength(tries + 1)
})

test("a context window found by a rejection prevents the next rejection", async () => {
  const words = ["They counted", "They slept", "Go on", "I see", "They looked", "Done"]
  const answers = words.map(one => textReply(one, false))
  const { gateway, provider } = await startWithHistory(40, [tooLong, tooLong, ...answers])
  await prompt(gateway, "Next")
  await prompt(gateway, "word ".repeat(25_000))
  await prompt(gateway, "And?")
  const kinds = provider.requests.map(asked => (isSummary(asked) ? "summary" : "reply"))
  expect(kinds.join(" ")).toBe("reply summary summary summary reply reply summary reply")
})

test("without token counts from the provider, a chat is compacted by its length", async () => {
  const { gateway, sizes } = await startWithHistory(
    40,
    [textReply("They counted", false), textReply("Go on", false)],
    {
      models: [{ id: "large", contextWindow: 40_000 }],
    },
  )
  await prompt(gateway, "Next")
  expect(sizes()).toHaveLength(2)
  expect(sizes()[1]).toBeLessThan(20_000)
})

test("a long prompt rejected for lack of credit is retried without truncation", async () => {
  const models = [{ id: "large", contextWindow: 40_000 }]
  const refusal = { status: 402, message: "No credit left" }
  const { gateway, provider } = await startWithProvider([refusal, textReply("I see")], { models })
  const log = "word ".repeat(20_000).trim()
  await expect(prompt(gateway, log, "log")).rejects.toThrow("No credit left")
  await prompt(gateway, log, "log")
  expect(provider.requests.map(({ body }) => body.messages.at(-1).content)).toEqual([log, log])
})
