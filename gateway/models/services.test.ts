import { randomUUID } from "node:crypto"
import { writeFileSync } from "node:fs"
import { expect, test } from "vitest"
import { chatKey, ended, messages, send, startWithProvider } from "../testing/chat.ts"
import type { ScriptedResponse } from "../testing/provider.ts"
import { redCircle } from "../testing/services/red-circle.ts"
import type { Sent } from "../testing/socket.ts"

/** Each service has a path of its own, by which the fake provider knows what to reject. */
const services = {
  "openai-responses": { api: "openai-responses", model: "gpt-5.5" },
  openai: { api: "openai-completions", model: "gpt-5.5" },
  anthropic: { api: "anthropic-messages", model: "claude-opus-4-7" },
  google: { api: "google-generative-ai", model: "gemini-3-pro-preview" },
  deepseek: { api: "openai-completions", model: "deepseek-v4-flash" },
  "deepseek-messages": { api: "anthropic-messages", model: "deepseek-v4-flash" },
  moonshot: { api: "openai-completions", model: "kimi-k2.6" },
  openrouter: { api: "openai-completions", model: "google/gemini-3-flash-preview" },
  groq: { api: "openai-completions", model: "openai/gpt-oss-120b" },
  mistral: { api: "openai-completions", model: "devstral-medium-latest" },
  ministral: { api: "openai-completions", model: "ministral-3-14b.gguf" },
  llama: { api: "openai-completions", model: "llama-3.1-8b.gguf" },
  gemma: { api: "openai-completions", model: "gemma-3-4b.gguf" },
}
type Service = keyof typeof services
const names = Object.keys(services) as Service[]
const blind: Service[] = ["deepseek", "groq"]
const modelOf = (name: Service) => `${name}/${services[name].model}`

async function startWith(service: Service) {
  const { gateway, provider, configWith } = await startWithProvider([])
  const entries = names.map(name => {
    const { api, model } = services[name]
    const models = [{ id: model, maxTokens: 9000 }]
    return [name, { baseUrl: `${provider.url}/${name}`, apiKey: "key", api, models }]
  })
  gateway.configure({
    ...configWith({}),
    models: { providers: Object.fromEntries(entries) },
    agents: { defaults: { model: modelOf(service) } },
    tools: { exec: { security: "full", ask: "off" } },
  })
  writeFileSync(gateway.path("workspace", "blank.txt"), "\n")
  const say = async (attachments: object[], ...script: ScriptedResponse[]) => {
    provider.play(...script)
    const idempotencyKey = randomUUID()
    await gateway.call("chat.send", { sessionKey: chatKey, message: "Go on", idempotencyKey, attachments })
    await ended(gateway, idempotencyKey)
    const { errorMessage, content } = messages(gateway).at(-1)
    expect([errorMessage, content.at(-1)?.text]).toEqual([undefined, "Done"])
  }
  return { gateway, provider, say }
}

const done = { says: [{ thought: "Well" }, { text: "Done" }] }
const calls = [{ call: "list" }, { call: "read", input: { path: "blank.txt" } }]
const work = { says: [{ thought: "A look" }, { text: "I look." }, ...calls] }
const madeUp = { says: [{ thought: "All at once" }, { call: "multi_tool_use.parallel" }] }
const image = { content: redCircle.toString("base64"), mimeType: "image/png", fileName: "circle.png" }

test.each(names)("a chat with tools, images, a stop and compaction works with %s", async name => {
  const { gateway, provider, say } = await startWith(name)
  await say([], work, madeUp, done)
  await say([image], work, done)
  // The user is notified, but only once.
  await gateway.call("acp.load", { sessionKey: chatKey, cwd: gateway.path("workspace") })
  const notices = gateway.events.filter(one => one.payload.update?.sessionUpdate === "missed_pictures")
  expect(notices).toHaveLength(blind.includes(name) ? 1 : 0)

  provider.play({ says: [{ thought: "Slowly" }, { call: "exec", input: { command: "sleep 9" } }] })
  await gateway.call("chat.send", { sessionKey: chatKey, message: "Wait", idempotencyKey: "stopped" })
  await gateway.until(() => gateway.transcript(chatKey).some(({ type }) => type === "begun"))
  await gateway.call("chat.abort", { sessionKey: chatKey })
  await ended(gateway, "stopped")

  await say(
    [],
    work,
    { status: 400, message: "prompt is too long" },
    { says: [{ text: "They looked" }] },
    done,
  )
  await say([], work, done)
  await say([], done)
  await say([], done)
})

test.each(names.slice(0, -1))("a chat can switch from %s to each later service and back", async name => {
  const { gateway, say } = await startWith(name)
  const switchTo = (to: Service) => gateway.call("sessions.patch", { key: chatKey, model: modelOf(to) })
  await say([image], work, madeUp, done)
  for (const other of names.slice(names.indexOf(name) + 1)) {
    await switchTo(other)
    await say([], work, done)
    await switchTo(name)
    await say([], work, done)
  }
})

test("a template that fails at tool calls in any form gets them as text", async () => {
  const { gateway } = await startWithProvider([
    ({ body }) => {
      if (body.messages.some(({ role }: Sent) => role === "tool"))
        return { status: 400, message: "Jinja Exception: Only user and assistant roles are supported!" }
      return { says: /Result of list/.test(JSON.stringify(body)) ? [{ text: "Done" }] : [{ call: "list" }] }
    },
  ])
  await send(gateway, "Look")
  expect(messages(gateway).at(-1)).toMatchObject({ content: [{ text: "Done" }], stopReason: "stop" })
})

test("a model that knows no tool calls reads them and their results as text", async () => {
  const { provider, say } = await startWith("gemma")
  await say([], work, done)
  const [, , reply, results] = provider.requests.at(-1)!.body.messages
  const written = ['{"name":"list","arguments":{}}', '{"name":"read","arguments":{"path":"blank.txt"}}']
  expect(reply.content).toBe(["I look.", ...written].join("\n"))
  expect(results.role).toBe("user")
  expect(results.content).toMatch(/^Result of list:\n.*blank\.txt.*Result of read:\n\(nothing\)$/s)
})
