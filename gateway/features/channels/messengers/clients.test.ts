import { mkdtempSync, readFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Message, UserFromGetMe } from "grammy/types"
import { expect, onTestFinished, test, vi } from "vitest"
import { messengers } from "../../../testing/services/messengers.ts"
import { type Incoming, LoginRefused } from "../channel.ts"
import { findChannel } from "../list.ts"
import { silencePackages } from "../silence-packages.ts"
import { incomingOf } from "./telegram-message.ts"

/** A messenger's client without the gateway around it. `change` is laid over the account. */
async function open(id: string, change?: (login: Record<string, string>) => void) {
  silencePackages()
  const channel = findChannel(id)!
  const service = await messengers[id]!.start()
  onTestFinished(service.close)
  vi.stubEnv("HOME", mkdtempSync(join(tmpdir(), "clients-")))
  for (const [name, value] of Object.entries(service.env)) vi.stubEnv(name, value)
  const received: Incoming[] = []
  const gone = vi.fn()
  const link = {
    receive: (message: Incoming) => received.push(message),
    interrupted: gone,
    restored() {},
    lost: gone,
  }
  const login = { ...service.account } as Record<string, string>
  change?.(login)
  const client = await channel.connect({ id: "default", login, settings: service.account }, link)
  onTestFinished(async () => client.close())
  return { client, service, received, gone }
}

test.each(Object.entries(messengers))(
  "%s: writes to the chats that it knows, also unasked",
  async (id, row) => {
    const { client, service, received, gone } = await open(id)
    await client.check()
    service.says(row.user, "Hello")
    service.says(row.user, "Hello, group", { group: row.group, mentions: true })
    await expect.poll(() => received).toHaveLength(2)
    expect(received).toMatchObject([
      { sender: { id: row.user }, text: "Hello" },
      { sender: { id: row.user }, text: "Hello, group", group: { id: row.group, isForBot: true } },
    ])
    for (const { to } of received) await client.send(to, `To ${to}`)
    expect(service.heard()).toEqual(received.map(({ to }) => ({ to, text: `To ${to}` })))

    service.breakDown()
    await expect.poll(() => gone.mock.calls.length).toBeGreaterThan(0)
  },
)

test.each(["dingtalk", "qqbot"])(
  "%s: an answer goes to its message for as long as that is taken",
  async id => {
    const { client, service, received } = await open(id)
    service.says("A42", "Hello")
    await expect.poll(() => received).toHaveLength(1)
    const [message] = received as [Incoming]
    await client.send(message.to, "Now", message)
    await client.send(message.to, "Late", { ...message, reply: { ...message.reply, at: "0", until: "0" } })
    expect(service.heard()).toEqual([
      { to: message.to, text: "Now", answers: message.id },
      { to: message.to, text: "Late" },
    ])
  },
)

test("QQ takes no links from a bot, and gets the answer without them", async () => {
  const { client, service } = await open("qqbot")
  await client.send("qqbot:c2c:A", "3.5 stars. See https://example.com")
  expect(service.heard()).toMatchObject([{ text: "3.5 stars. See https://example。com" }])
})

test("an account can get another bot: both of Telegram's count their messages from one", () => {
  const from = { id: 42, is_bot: false, first_name: "Ann" }
  const message = { message_id: 1, date: 0, from, chat: { id: 42, type: "private" }, text: "Hello" }
  const idFor = (id: number) =>
    incomingOf(message as Message, { id, username: "helper" } as UserFromGetMe)?.id
  expect(idFor(1)).not.toBe(idFor(2))
})

test("who wrote is noted for the application, which offers them as recipients", async () => {
  const path = (name: string) => join(process.env.HOME!, ".brantlix", name)
  const noted = (name: string) => JSON.parse(readFileSync(path(name), "utf8"))
  const wecom = await open("wecom")
  wecom.service.says("Ann", "Hello")
  wecom.service.says("Ann", "Hello", { group: "wr7", mentions: true })
  await expect.poll(() => wecom.received).toHaveLength(2)
  expect(Object.keys(noted("wecom/reqid-map-default.json"))).toEqual(["Ann", "wr7"])

  const qq = await open("qqbot")
  for (const user of ["A", "B", "A"]) qq.service.says(user, "Hello")
  qq.service.says("B", "Hello", { group: "C", mentions: true })
  await expect.poll(() => qq.received).toHaveLength(4)
  expect(noted("qqbot/data/known-users.json")).toMatchObject([
    { accountId: "default", type: "group", groupOpenid: "C" },
    { type: "c2c", openid: "B" },
    { type: "c2c", openid: "A" },
  ])
})

test.each(Object.keys(messengers))("%s: a wrong key is said in words", async id => {
  const secret = Object.keys(findChannel(id)!.credentials).at(-1)!
  const failure = await open(id, login => (login[secret] = "1:wrong")).catch(error => error)
  expect(failure).toBeInstanceOf(LoginRefused)
  expect(failure.message).toMatch(/refuses the (bot|app)/)
})
