import { writeFileSync } from "node:fs"
import { expect, onTestFinished, test } from "vitest"
import { send, start } from "../testing/chat.ts"
import { completion, startProvider } from "../testing/provider.ts"
import { startTelegram } from "../testing/services/telegram.ts"

test("the system prompt has the agent's name from the settings, also for guests", async () => {
  const provider = await startProvider({ events: [...completion.text("I am Cook"), completion.end()] })
  const telegram = await startTelegram()
  for (const one of [provider, telegram]) onTestFinished(one.close)
  const acme = { baseUrl: `${provider.url}/v1`, api: "openai-completions", apiKey: "k", models: [] }
  const gateway = await start({
    config: {
      channels: { telegram: { ...telegram.account, dmPolicy: "open" } },
      models: { providers: { acme } },
      agents: { defaults: { model: "acme/large" }, list: [{ id: "main", name: "Cook" }] },
    },
    env: telegram.env,
  })
  writeFileSync(gateway.path("workspace", "IDENTITY.md"), "- **Name:** Tessro\n")
  await send(gateway, "Who are you?")
  telegram.sendToBot("43", "Who are you?")
  await gateway.until(() => telegram.sentByBot().length, "an answer")
  const systemPrompts = provider.requests.map(({ body }) => body.messages[0].content)
  expect(systemPrompts).toEqual(Array(2).fill(expect.stringContaining("your name is Cook")))
})
