import { expect, onTestFinished, test } from "vitest"
import { moveClock } from "../cron/clock.ts"
import type { Connection } from "./connection.ts"
import { connections } from "./connections.ts"
import { deliver } from "./deliver.ts"
import { telegram } from "./messengers/telegram.ts"

test("an answer waits until the network is back, a task's report behind it only for ten minutes", async () => {
  const sent: string[] = []
  const recipient = { channelId: "telegram", accountId: "default", to: "7" }
  const connection = {
    channel: telegram,
    settings: recipient,
    isConnected: false,
    async send(_to: string, text: string) {
      if (!this.isConnected) throw new Error("No connection to Telegram")
      sent.push(text)
    },
  }
  connections.set("telegram", connection as unknown as Connection)
  onTestFinished(() => {
    connections.clear()
    moveClock(0)
  })
  const answer = deliver(recipient, "Yes", { id: "1", sender: { id: "7" }, to: "7", text: "Really?" })
  const report = deliver(recipient, "Three orders")
  moveClock(3_600_000)
  await expect(report).rejects.toThrow("No connection to Telegram")
  connection.isConnected = true
  await answer
  expect(sent).toEqual(["Yes"])
})
