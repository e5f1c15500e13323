import { setImmediate } from "node:timers/promises"
import { afterEach, expect, onTestFinished, test, vi } from "vitest"
import { setClockOffset } from "../cron/clock.ts"
import type { AccountConnection } from "./account-connection.ts"
import { deliver } from "./deliver.ts"
import { accountConnections } from "./find-connection.ts"
import { telegram } from "./messengers/telegram.ts"

const hour = 3_600_000
const recipient = { channelId: "telegram", accountId: "default", to: "7" }
const message = { id: "1", sender: { id: "7" }, to: "7", text: "Really?" }

/** Registers a fake connection, which records the texts that it sends. `attempt` can throw to reject one. */
function connect(isConnected: boolean, attempt: () => Promise<void> | void) {
  const sent: string[] = []
  const connection = {
    channel: telegram,
    settings: recipient,
    isConnected,
    async send(_to: string, text: string) {
      await attempt()
      sent.push(text)
    },
  }
  accountConnections.set("telegram", connection as unknown as AccountConnection)
  return { connection, sent }
}

afterEach(() => {
  accountConnections.clear()
  setClockOffset(0)
})

test("a reply waits until the network is back, but a task's report gives up", async () => {
  const { connection, sent } = connect(false, () => {
    if (!connection.isConnected) throw new Error("No connection to Telegram")
  })
  const reply = deliver(recipient, "Yes", message)
  const report = deliver(recipient, "Three orders")
  let isAtWork = true
  const note = deliver(recipient, "I am still at work", message, () => isAtWork)
  await setImmediate()
  setClockOffset(hour)
  await expect(report).rejects.toThrow("No connection to Telegram")
  connection.isConnected = true
  isAtWork = false
  await Promise.all([reply, note])
  expect(sent).toEqual(["Yes"])
})

test("replies keep their order if the computer sleeps while the first one is being sent", async () => {
  let attempts = 0
  const { sent } = connect(true, async () => {
    if (attempts++) return
    await setImmediate()
    setClockOffset(8 * hour)
    throw new Error("The connection broke")
  })
  await Promise.all([deliver(recipient, "Yes", message), deliver(recipient, "No", message)])
  expect(sent).toEqual(["Yes", "No"])
})

test("a message that the service accepts late isn't sent twice", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const taken = Promise.withResolvers<void>()
  const { sent } = connect(true, () => taken.promise)
  const reply = deliver(recipient, "Yes", message)
  await vi.advanceTimersByTimeAsync(120_000)
  taken.resolve()
  await vi.advanceTimersByTimeAsync(10_000)
  await reply
  expect(sent).toEqual(["Yes"])
})
