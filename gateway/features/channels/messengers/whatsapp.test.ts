import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import * as baileys from "baileys"
import { beforeEach, expect, test, vi } from "vitest"
import { openLogin } from "./whatsapp-login.ts"
import { incomingOf, newMessageId, quotedMessage } from "./whatsapp-message.ts"

const me = { id: "100:7@s.whatsapp.net", lid: "900:7@lid" }
const group = "7@g.us"
const ann = { participant: "901@lid", participantAlt: "101@s.whatsapp.net" }
const textMessage = (text: string, contextInfo?: object) => ({ extendedTextMessage: { text, contextInfo } })
const isOwner = false

test.each<[string, baileys.WAMessageKey, object, object | undefined]>([
  [
    "a direct message is received",
    { remoteJid: "101@s.whatsapp.net" },
    { conversation: " Hi " },
    { sender: { id: "101", isOwner }, to: "101@s.whatsapp.net", text: "Hi" },
  ],
  [
    "a sender is identified by the number, also if the chat has another ID",
    { remoteJid: "901@lid", remoteJidAlt: "101@s.whatsapp.net" },
    { ephemeralMessage: { message: textMessage("Hi") } },
    { sender: { id: "101", isOwner }, to: "901@lid", text: "Hi" },
  ],
  [
    "the owner's message to themselves is received",
    { remoteJid: "900@lid", remoteJidAlt: "100@s.whatsapp.net", fromMe: true },
    { conversation: "Hi" },
    { sender: { id: "100", isOwner: true }, text: "Hi" },
  ],
  [
    "the owner's message to somebody else is ignored",
    { remoteJid: "101@s.whatsapp.net", fromMe: true },
    { conversation: "Hi" },
    undefined,
  ],
  [
    "the owner's message in a group is ignored",
    { remoteJid: group, ...ann, fromMe: true },
    textMessage("Hi"),
    undefined,
  ],
  [
    "the gateway's own reply to the owner is ignored",
    { remoteJid: "900@lid", fromMe: true, id: newMessageId() },
    textMessage("Hi"),
    undefined,
  ],
  [
    "a group message without a mention isn't for the bot",
    { remoteJid: group, ...ann },
    textMessage("Hi"),
    { sender: { id: "101", isOwner }, group: { id: group, isForBot: false } },
  ],
  [
    "a group message that mentions the number is for the bot",
    { remoteJid: group, ...ann },
    textMessage("@900 Hi", { mentionedJid: ["900@lid"] }),
    { group: { isForBot: true }, to: group, text: "Hi" },
  ],
  [
    "a group message that replies to the number is for the bot",
    { remoteJid: group, ...ann },
    textMessage("Hi", { participant: "100@s.whatsapp.net" }),
    { group: { isForBot: true }, text: "Hi" },
  ],
  [
    "an image's caption is received",
    { remoteJid: "101@s.whatsapp.net" },
    { imageMessage: { caption: "Look" } },
    { sender: { id: "101" }, text: expect.stringMatching(/^Look\n.*A picture came/s) },
  ],
  [
    "a forwarded message is marked",
    { remoteJid: "101@s.whatsapp.net" },
    textMessage("Hi", { isForwarded: true }),
    { sender: { id: "101" }, text: expect.stringMatching(/^\(Forwarded, .*\n\n> Hi$/s) },
  ],
  [
    "a reply comes with the message that it quotes",
    { remoteJid: "101@s.whatsapp.net" },
    textMessage("Why?", { quotedMessage: { imageMessage: { caption: "Look" } } }),
    { text: "Why?", about: "Look" },
  ],
  [
    "a reaction is ignored",
    { remoteJid: "101@s.whatsapp.net" },
    { reactionMessage: { text: "❤" } },
    undefined,
  ],
  [
    "a status update is ignored",
    { remoteJid: "status@broadcast", ...ann },
    { conversation: "Hi" },
    undefined,
  ],
])("%s", (_, key, message, expected) => {
  const messageTimestamp = Date.now() / 1000
  const incoming = incomingOf({ key: { id: "1", ...key }, message, messageTimestamp }, me, baileys)
  if (expected) expect(incoming).toMatchObject(expected)
  else expect(incoming).toBeUndefined()
})

let folder: string

beforeEach(() => {
  const home = mkdtempSync(join(tmpdir(), "whatsapp-"))
  vi.stubEnv("HOME", home)
  folder = join(home, ".brantlix", "credentials", "whatsapp", "default")
})

function link(registrationId: number) {
  mkdirSync(folder, { recursive: true })
  const creds = { ...baileys.initAuthCreds(), me, registrationId }
  writeFileSync(join(folder, "creds.json"), JSON.stringify(creds, baileys.BufferJSON.replacer))
}

const registrationId = () => JSON.parse(readFileSync(join(folder, "creds.json"), "utf8")).registrationId

test("a reply in a group quotes its message", () => {
  const key = { id: "1", remoteJid: group, ...ann }
  const message = {
    key,
    messageTimestamp: Date.now() / 1000,
    message: textMessage("@900 Hi", { mentionedJid: ["900@lid"] }),
  }
  const quoted = quotedMessage(incomingOf(message, me, baileys)!)
  const { extendedTextMessage } = baileys.generateWAMessageFromContent(group, textMessage("Hello"), {
    quoted,
    userJid: me.id,
  }).message!
  expect(extendedTextMessage!.contextInfo).toMatchObject({
    stanzaId: "1",
    participant: "901@lid",
    quotedMessage: { conversation: "@900 Hi" },
  })
})

test("a stored login is updated, until it is deleted or replaced by another one", async () => {
  await expect(openLogin("default")).rejects.toThrow("Scan the code")
  link(1)
  const { auth, save } = await openLogin("default")
  Object.assign(auth.creds, { registrationId: 2 })
  save()
  await auth.keys.set({ session: { ann: Buffer.from("key") } })
  expect(registrationId()).toBe(2)
  expect(readdirSync(folder)).toContain("session-ann.json")

  rmSync(folder, { recursive: true })
  save()
  expect(() => readdirSync(folder)).toThrow()
  link(3)
  save()
  await auth.keys.set({ session: { bob: Buffer.from("key") } })
  expect(registrationId()).toBe(3)
  expect(readdirSync(folder)).toEqual(["creds.json"])
})
