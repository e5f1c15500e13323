import { expect, test } from "vitest"
import { lastText, messages, send, start } from "../testing/chat.ts"
import { completion, startProvider } from "../testing/provider.ts"

const { text, end } = completion

test("a provider without a URL fails with advice, unless there is a fallback model", async () => {
  const spare = await startProvider({ events: [...text("Here I am."), end()] })
  const lost = { name: "Acme", api: "anthropic-messages", baseUrl: "http://127.0.0.1:0/providers/acme" }
  const providers = { acme: lost, spare: { baseUrl: `${spare.url}/v1` } }
  const gateway = await start({
    config: { models: { providers }, agents: { defaults: { model: "acme/m" } } },
  })
  await send(gateway, "Hi")
  expect(messages(gateway).at(-1).errorMessage).toBe(
    "The address of Acme is missing: enter it in Settings → AI Providers",
  )
  const model = { primary: "acme/m", fallbacks: ["spare/m"] }
  gateway.configure({ models: { providers }, agents: { defaults: { model } } })
  await send(gateway, "And now?")
  expect(lastText(gateway)).toBe("Here I am.")
  spare.close()
})
