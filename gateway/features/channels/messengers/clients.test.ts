import { mkdtempSync, readFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { BaseMessage } from "@wecom/aibot-node-sdk"
import type { Message, UserFromGetMe } from "grammy/types"
import { expect, onTestFinished, test, vi } from "vitest"
import { startDingtalk } from "../../../testing/services/dingtalk.ts"
import { startDiscord } from "../../../testing/services/discord.ts"
import { startFeishu } from "../../../testing/services/feishu.ts"
import { startHttpService } from "../../../testing/services/http-service.ts"
import type { Messenger } from "../../../testing/services/messenger.ts"
import { messengers } from "../../../testing/services/messengers.ts"
import { startQqbot } from "../../../testing/services/qqbot.ts"
import { startTelegram } from "../../../testing/services/telegram.ts"
import { type Incoming, LoginRefused } from "../channel.ts"
import { findChannel } from "../channel-list.ts"
import { mutePackageLogs } from "../mute-package-logs.ts"
import { incomingOf } from "./telegram-message.ts"
import { incomingOf as ofWeCom } from "./wecom-message.ts"

/**
 * Connects a messenger's client to its fake service, without the gateway around it. `change` can edit the login first.
 */
async function open(id: string, change?: (login: Record<string, string>) => void) {
  return openAt(id, await messengers[id]!.start(), change)
}

async function openAt<Service extends Messenger>(
  id: string,
  service: Service,
  change?: (login: Record<string, string>) => void,
) {
  mutePackageLogs()
  const channel = findChannel(id)!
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
  "%s: receives messages of users and groups, sends to both and reports a lost connection",
  async (id, row) => {
    const { client, service, received, gone } = await open(id)
    await client.check()
    service.sendToBot(row.user, "Hello")
    service.sendToBot(row.user, "Hello, group", { group: row.group, mentions: true })
    await expect.poll(() => received).toHaveLength(2)
    expect(received).toMatchObject([
      { sender: { id: row.user }, text: "Hello" },
      { sender: { id: row.user }, text: "Hello, group", group: { id: row.group, isForBot: true } },
    ])
    for (const { to } of received) await client.send(to, `To ${to}`)
    expect(service.sentByBot()).toEqual(received.map(({ to }) => ({ to, text: `To ${to}` })))

    service.breakDown()
    await expect.poll(() => gone.mock.calls.length).toBeGreaterThan(0)
  },
)

test.each(["dingtalk", "qqbot"])("%s: a reply refers to its message until that has expired", async id => {
  const { client, service, received } = await open(id)
  service.sendToBot("A42", "Hello")
  await expect.poll(() => received).toHaveLength(1)
  const [message] = received as [Incoming]
  await client.send(message.to, "Now", message)
  await client.send(message.to, "Late", { ...message, reply: { ...message.reply, at: "0", until: "0" } })
  expect(service.sentByBot()).toEqual([
    { to: message.to, text: "Now", repliesTo: message.id },
    { to: message.to, text: "Late" },
  ])
})

test.each(["telegram", "discord", "feishu"])(
  "%s: a reply in a group refers to its message, unless that is gone",
  async id => {
    const { client, service, received } = await open(id)
    const { user, group } = messengers[id]!
    service.sendToBot(user, "Hello", { group, mentions: true })
    await expect.poll(() => received).toHaveLength(1)
    const [message] = received as [Incoming]
    await client.send(message.to, "Hi", message)
    await client.send(message.to, "Hi?", {
      ...message,
      id: "404",
      reply: message.reply && { message: "404" },
    })
    const [reply, unasked] = service.sentByBot()
    expect(reply).toEqual({ to: message.to, text: "Hi", repliesTo: message.reply?.message ?? message.id })
    expect(unasked).toEqual({ to: message.to, text: "Hi?" })
  },
)

test("DingTalk: a reply in a group mentions the user whom it is for", async () => {
  const { client, service, received } = await open("dingtalk")
  service.sendToBot("042", "Hello", { group: "cid7", mentions: true })
  await expect.poll(() => received).toHaveLength(1)
  await client.send("cid7", "Hi", received[0])
  expect(service.sentByBot()).toMatchObject([{ to: "cid7", text: "@042 Hi" }])
})

test("QQ: links in a reply are disguised, since bots can't send any", async () => {
  const { client, service } = await open("qqbot")
  await client.send("qqbot:c2c:A", "3.5 stars. See https://example.com")
  expect(service.sentByBot()).toMatchObject([{ text: "3.5 stars. See https://example。com" }])
})

test("QQ: no part of a reply is sent twice, and a message gets only four replies", async () => {
  const { client, service, received } = await openAt("qqbot", await startQqbot())
  service.sendToBot("A", "Tell me all")
  await expect.poll(() => received).toHaveLength(1)
  const [message] = received as [Incoming]
  service.loseReceipt()
  await expect(client.send(message.to, "1", message)).rejects.toThrow()
  for (const piece of ["1", "2. See example.com", "3", "4", "5"])
    await client.send(message.to, piece, message)
  const repliesTo = message.id
  expect(service.sentByBot()).toMatchObject([
    { text: "1", repliesTo },
    { text: "2. See example。com", repliesTo },
    { text: "3", repliesTo },
    { text: "4", repliesTo },
    { text: "5", repliesTo: undefined },
  ])
})

test("DingTalk: after the announced end of a connection, messages arrive over a new one", async () => {
  const { service, received, gone } = await openAt("dingtalk", await startDingtalk())
  service.endSoon()
  await expect.poll(() => service.isHeard()).toBe(true)
  service.sendToBot("042", "Are you there?")
  await expect.poll(() => received).toHaveLength(1)
  expect(gone).not.toHaveBeenCalled()
  service.breakDown()
  await expect.poll(() => gone.mock.calls.length).toBe(1)
})

test("an app that Feishu doesn't know is tried with Lark, unless the settings name Feishu", async () => {
  const { client, service } = await openAt("feishu", await startFeishu({ isLarks: true }))
  await client.send("user:ou_42", "Hello")
  expect(service.sentByBot()).toHaveLength(1)
  const account = { ...service.account, domain: "feishu" }
  await expect(openAt("feishu", { ...service, account })).rejects.toThrow("Feishu refuses the bot")
})

test("while Lark is unreachable, a refusal by Feishu isn't final", async () => {
  const service = await startFeishu({ isLarks: true })
  const env = { ...service.env, BRANTLIX_LARK_URL: "http://127.0.0.1:1" }
  const failure = await openAt("feishu", { ...service, env }, login => (login.appId = "cli_2")).catch(
    error => error,
  )
  expect(failure.message).toMatch(/^Feishu refuses the bot/)
  expect(failure).not.toBeInstanceOf(LoginRefused)
})

test("Telegram: an album arrives as one message if one of its images has a caption", async () => {
  const { service, received } = await openAt("telegram", await startTelegram())
  service.sendAlbum("42", null, "What is this?", null)
  service.sendAlbum("43", null, null)
  await expect.poll(() => received.length, { interval: 500 }).toBe(3)
  expect(received.map(({ sender, text }) => [sender.id, text])).toEqual([
    ["42", "What is this?\n\n(A picture came with this message. You can't see it.)"],
    ["43", ""],
    ["43", ""],
  ])
})

test.each([
  ["telegram", "Telegram: Forbidden: bot was blocked by the user"],
  ["feishu", "Feishu: Access denied. One of the following scopes is required: "],
])("%s: a refused reply fails with the service's own reason", async (id, words) => {
  const { client, service } = await open(id)
  service.rejectMessages?.()
  await expect(client.send("user:ou_42", "Hello")).rejects.toThrow(words)
})

test("a reply comes with the text of the earlier message that it refers to", async () => {
  const discord = await openAt("discord", await startDiscord())
  discord.service.replyToBot("42", "The task failed", "Why?")
  await expect.poll(() => discord.received).toMatchObject([{ text: "Why?", about: "The task failed" }])

  const text = (content: string) => ({ msgtype: "text", text: { content } })
  const pieces = { msgtype: "mixed", mixed: { msg_item: [text("The task"), text("failed")] } }
  const message = { ...text("Why?"), from: { userid: "42" }, quote: pieces } as unknown as BaseMessage
  expect(ofWeCom(message)).toMatchObject({ text: "Why?", about: "The task\nfailed" })
})

test("Telegram: messages with the same number get different IDs for different bots", () => {
  const from = { id: 42, is_bot: false, first_name: "Ann" }
  const message = { message_id: 1, date: 0, from, chat: { id: 42, type: "private" }, text: "Hello" }
  const idFor = (id: number) =>
    incomingOf(message as Message, { id, username: "helper" } as UserFromGetMe)?.id
  expect(idFor(1)).not.toBe(idFor(2))
})

test("Telegram: what a user forwards from somebody else is marked as forwarded", () => {
  const from = { id: 42, is_bot: false, first_name: "Ann" }
  const message = { message_id: 1, date: 0, from, chat: { id: 42, type: "private" }, text: "Hello" }
  const textOf = (more: object) =>
    incomingOf({ ...message, ...more } as Message, { id: 1, username: "helper" } as UserFromGetMe)?.text
  const textFrom = (id: number) =>
    textOf({ forward_origin: { type: "user", date: 0, sender_user: { ...from, id } } })
  const marked = expect.stringMatching(/^\(Forwarded, .*\n\n> Hello$/s)
  expect([textFrom(42), textFrom(43)]).toEqual(["Hello", marked])
  expect(textOf({ via_bot: { id: 7, is_bot: true, first_name: "Quotes" } })).toEqual(marked)
})

test("senders and groups are stored, so that the application can offer them as recipients", async () => {
  const path = (name: string) => join(process.env.HOME!, ".brantlix", name)
  const storedIn = (name: string) => JSON.parse(readFileSync(path(name), "utf8"))
  const wecom = await open("wecom")
  wecom.service.sendToBot("Ann", "Hello")
  wecom.service.sendToBot("Ann", "Hello", { group: "wr7", mentions: true })
  await expect.poll(() => wecom.received).toHaveLength(2)
  expect(Object.keys(storedIn("wecom/reqid-map-default.json"))).toEqual(["Ann", "wr7"])

  const qq = await open("qqbot")
  for (const user of ["A", "B", "A"]) qq.service.sendToBot(user, "Hello")
  qq.service.sendToBot("B", "Hello", { group: "C", mentions: true })
  await expect.poll(() => qq.received).toHaveLength(4)
  expect(storedIn("qqbot/data/known-users.json")).toMatchObject([
    { accountId: "default", type: "group", groupOpenid: "C" },
    { type: "c2c", openid: "B" },
    { type: "c2c", openid: "A" },
  ])
})

test.each(Object.keys(messengers))("%s: a wrong key fails as a refused login", async id => {
  const secret = Object.keys(findChannel(id)!.credentials).at(-1)!
  const failure = await open(id, login => (login[secret] = "1:wrong")).catch(error => error)
  expect(failure).toBeInstanceOf(LoginRefused)
  expect(failure.message).toMatch(/refuses the (bot|app)/)
})

test.each(Object.keys(messengers))(
  "%s: a web page from a firewall counts as unreachable, not as a refused login",
  async id => {
    const service = await messengers[id]!.start()
    onTestFinished(service.close)
    for (const status of [403, 200]) {
      const firewall = await startHttpService(() => new Response("<html>No</html>", { status }))
      const env = Object.fromEntries(
        Object.entries(service.env).map(([name, url]) => [
          name,
          url.replace(/\/\/[^/]+/, firewall.url.slice(5)),
        ]),
      )
      const failure = await openAt(id, { ...service, env, close: firewall.close }).catch(error => error)
      expect(failure).not.toBeInstanceOf(LoginRefused)
      expect(failure.message).toMatch(new RegExp(`^${findChannel(id)!.name} can't be reached`))
      expect(failure.message).not.toMatch(/undefined|unknown|No Description/)
    }
  },
)
