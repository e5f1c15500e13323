import { afterEach } from "vitest"
import { startGateway, type TestGateway } from "./gateway.ts"
import { startProvider } from "./provider.ts"

/** The session key that these helpers use. */
export const chatKey = "agent:main:session-1"
const running: { remove?: () => Promise<void>; close?: () => void }[] = []

afterEach(async () => {
  // Newest first: a restarted gateway may still use the home folder that an earlier one removes.
  for (const one of running.splice(0).reverse()) await (one.remove?.() ?? one.close?.())
})

/** Starts a gateway that ends after the test. */
export async function start(options: Parameters<typeof startGateway>[0] = {}) {
  const gateway = await startGateway(options)
  running.push(gateway)
  return gateway
}

/** Starts a gateway whose model is the scripted provider. */
export async function startWithProvider(
  script: Parameters<typeof startProvider>,
  entry: object = {},
  defaults: object = {},
  env = {},
) {
  const provider = await startProvider(...script)
  running.push(provider)
  const configWith = (more: object) => ({
    models: {
      providers: {
        acme: {
          baseUrl: `${provider.url}/v1`,
          api: "openai-completions",
          apiKey: "key-1",
          models: [],
          ...entry,
          ...more,
        },
      },
    },
    agents: { defaults: { model: "acme/large", ...defaults } },
  })
  return { provider, configWith, gateway: await start({ config: configWith({}), env }) }
}

let count = 0

/** Sends a prompt with `chat.send`, as the chat page does, and waits for the end of its run. */
export async function send(gateway: TestGateway, text: string, sessionKey = chatKey) {
  const id = `message-${++count}`
  await gateway.call("chat.send", { sessionKey, message: text, idempotencyKey: id, deliver: false })
  await ended(gateway, id)
  return id
}

/** Waits for the end of a run. */
export const ended = (gateway: TestGateway, runId: string) =>
  gateway.event(
    "chat.admission",
    payload => payload.runId === runId && /completed|failed|cancelled/.test(payload.state),
  )

/** Sends a prompt with `acp.prompt`, as the ACP page does: its run can ask for permission. */
export async function prompt(gateway: TestGateway, text: string, messageId = `message-${++count}`) {
  await gateway.call("acp.create", { sessionKey: chatKey, cwd: gateway.home })
  return gateway.call("acp.prompt", { sessionKey: chatKey, messageId, prompt: [{ type: "text", text }] })
}

export const messages = (gateway: TestGateway) =>
  gateway
    .transcript(chatKey)
    .map(record => record.message)
    .filter(Boolean)
export const lastText = (gateway: TestGateway) => messages(gateway).at(-1).content.at(-1)?.text
export const results = (gateway: TestGateway) => messages(gateway).filter(one => one.role === "toolResult")
export const chatEvents = (gateway: TestGateway) =>
  gateway.events.filter(one => one.event === "chat").map(one => one.payload)
