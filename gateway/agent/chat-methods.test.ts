import { mkdirSync, writeFileSync } from "node:fs"
import { expect, test } from "vitest"
import { chatKey, ended, startWithProvider } from "../testing/chat.ts"

test("chat.send tells the model the original name of an attached file", async () => {
  const { gateway, provider } = await startWithProvider([{ says: [{ text: "Done" }] }])
  mkdirSync(gateway.path("media", "names"), { recursive: true })
  writeFileSync(gateway.path("media", "names", "07c2.xlsx"), "Costs (May).xlsx")
  const references = ["07c2.xlsx", "other.txt"]
    .map(name => gateway.path("media", "outbound", name))
    .map(path => `[media attached: ${path} (text/plain) | ${path}]`)
  const message = `Add it up\n\n${references.join("\n")}`
  await gateway.call("chat.send", { sessionKey: chatKey, message, idempotencyKey: "1" })
  await ended(gateway, "1")
  const content = JSON.parse(JSON.stringify(provider.requests.at(-1)!.body)).messages.at(-1).content
  const text =
    typeof content === "string" ? content : content.map((part: { text: string }) => part.text).join("\n")
  expect(text).toContain(`${gateway.path("media", "outbound", "07c2.xlsx")} is "Costs (May).xlsx"`)
  expect(text).not.toContain("other.txt is")
})
