import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { start } from "../../testing/chat.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { messengers } from "../../testing/services/messengers.ts"
import { installPlugin } from "../../testing/services/plugin.ts"

const look = { tool: { name: "read", input: { path: "note.txt" } } }

async function startWithMessenger(id: string, settings: object) {
  const messenger = await messengers[id]!.start()
  onTestFinished(messenger.close)
  const home = mkdtempSync(join(tmpdir(), "channels-"))
  installPlugin(home, id)
  const gateway = await start({
    home,
    config: { channels: { [id]: { ...messenger.account, ...settings } } },
    env: messenger.env,
    turns: [[look, { text: "I looked" }]],
  })
  writeFileSync(gateway.path("workspace", "note.txt"), "a secret")
  await expect.poll(() => statusOf(id, gateway), { timeout: 20_000 }).toMatchObject({ connected: true })
  return { messenger, gateway }
}

const statusOf = async (id: string, gateway: TestGateway) =>
  (await gateway.call("channels.status")).channelAccounts[id][0]

const toolResults = (gateway: TestGateway, sessionKey: string) =>
  gateway.transcript(sessionKey).flatMap(({ message }) => (message?.role === "toolResult" ? [message] : []))

test.each(Object.entries(messengers))(
  "%s: listed users can use tools and guests can't, and a lost connection is reopened",
  async (id, { user, stranger, group, hearsStrangers }) => {
    const { messenger, gateway } = await startWithMessenger(id, { allowFrom: [user] })
    messenger.sendToBot(user, "Not for the bot", { group })
    messenger.sendToBot(user, "Read the note")
    messenger.sendToBot(stranger, "Read the note")
    const expected = hearsStrangers ? 2 : 1
    await gateway.until(() => messenger.sentByBot().length >= expected, "the replies")

    const key = (sender: string) => `agent:main:${id}:default:direct:${sender}`
    expect(toolResults(gateway, key(user))[0]).toMatchObject({ isError: false })
    if (hearsStrangers) {
      expect(toolResults(gateway, key(stranger))[0]).toMatchObject({ isError: true })
    }
    messenger.sendToBot(user, "And here?", { group, mentions: true })
    await gateway.until(() => messenger.sentByBot().length > expected, "the reply in the group")
    expect(messenger.sentByBot()).toHaveLength(expected + 1)
    const { sessions } = await gateway.call("sessions.list")
    expect(sessions).toHaveLength(expected + 1)

    const { lastConnectedAt } = await statusOf(id, gateway)
    messenger.breakDown()
    await expect
      .poll(() => statusOf(id, gateway), { timeout: 20_000 })
      .toSatisfy(now => now.connected && now.lastConnectedAt > lastConnectedAt)
    messenger.sendToBot(user, "Are you back?")
    await gateway.until(() => messenger.sentByBot().length > expected + 1, "the reply after the break")
    // The application takes each line on stderr for a warning, and the packages log a lot.
    expect(gateway.stderr()).toBe("")
  },
)
