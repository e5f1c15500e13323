import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { chat, messages, prompt, start, startWithProvider } from "../testing/chat.ts"
import { completion, type Scripted } from "../testing/provider.ts"
import type { Sent } from "../testing/socket.ts"

const { text, end } = completion
const says = (words: string, withUsage?: boolean) => ({ events: [...text(words), end("stop", withUsage)] })
const tooLong = { status: 400, message: "prompt is too long: 300000 tokens > 100000 maximum" }

/** A gateway that already holds a chat of `count` questions and long answers. */
async function startWithHistory(count: number, script: Scripted[], entry: object = {}) {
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
  const index = { [chat]: { sessionId: "old", sessionFile: "old.jsonl", updatedAt: 1 } }
  writeFileSync(join(sessions, "sessions.json"), JSON.stringify(index))
  const gateway = await start({ home: first.home, config: configWith({}) })
  const sizes = () => provider.requests.map(({ body }) => JSON.stringify(body.messages).length)
  return { gateway, provider, sizes }
}

const lines = (gateway: { events: Sent[] }) =>
  gateway.events.flatMap(({ payload }) =>
    payload.update?.sessionUpdate === "summary" ? [payload.update.messageId] : [],
  )

test("what is too long even to be summed up is halved, and the chat goes on and says so", async () => {
  const script = [tooLong, tooLong, tooLong, says("They counted"), says("Go on"), says("And on")]
  const { gateway, provider, sizes } = await startWithHistory(40, script)
  await prompt(gateway, "Next")
  const [whole = 0, first = 0, second = 0, third = 0, after = 0] = sizes()
  expect([first / whole, second / first, third / second].map(part => Math.round(part * 10))).toEqual([
    5, 5, 5,
  ])
  expect(after).toBeLessThan(third)
  expect(JSON.stringify(provider.requests[4]!.body)).toContain("They counted")

  await prompt(gateway, "Further")
  const [reply, further] = messages(gateway).filter(one => one.content[0].text.endsWith("on"))
  expect([reply.afterSummary, further.afterSummary]).toEqual([true, undefined])
  expect(lines(gateway)).toEqual([reply.id])
  // When the chat is opened again, it stands there too.
  gateway.events.length = 0
  await gateway.call("acp.load", { sessionKey: chat, cwd: gateway.home })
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
  const answers = ["They counted", "Go on", "I see", "They looked", "Done"].map(words => says(words, false))
  const { gateway, provider } = await startWithHistory(40, [tooLong, tooLong, ...answers])
  await prompt(gateway, "Next")
  await prompt(gateway, "word ".repeat(20_000))
  await prompt(gateway, "And?")
  const kinds = provider.requests.map(({ body }) =>
    body.messages[0].content.startsWith("You write the summary") ? "summary" : "reply",
  )
  expect(kinds).toEqual(["reply", "summary", "summary", "reply", "reply", "summary", "reply"])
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
