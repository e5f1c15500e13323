import { expect, test } from "vitest"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { findDeliveryAccountId } from "./repair-jobs.ts"

const home = temporaryHome()

test.each([
  ["by key", (entry: object) => ({ "agent:a:main": "file.jsonl", "agent:a:telegram": entry })],
  ["as a list", (entry: object) => ({ sessions: [null, entry] })],
])("the account that last wrote to a recipient is found in a session index %s", async (_layout, index) => {
  const write = (agent: string, content: string | object) =>
    home.write(`.brantlix/agents/${agent}/sessions/sessions.json`, content)
  write("a", "{")
  write("b", index({ deliveryContext: { to: "7", channel: "telegram", accountId: "work" } }))
  expect(await findDeliveryAccountId("7", "telegram")).toBe("work")
  expect(await findDeliveryAccountId("7", "discord")).toBe(null)
})
