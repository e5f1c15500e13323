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
const says = (text: string, contextInfo?: object) => ({ extendedTextMessage: { text, contextInfo } })
const isOwner = false

test.each<[string, baileys.WAMessageKey, object, object | undefined]>([
  [
    "somebody writes",
    { remoteJid: "101@s.whatsapp.net" },
    { conversation: " Hi " },
    { sender: { id: "101", isOwner }, to: "101@s.whatsapp.net", text: "Hi" },
  ],
  [
    "somebody whom the chat knows by another id than their number",
    { remoteJid: "901@lid", remoteJidAlt: "101@s.whatsapp.net" },
    { ephemeralMessage: { message: says("Hi") } },
    { sender: { id: "101", isOwner }, to: "901@lid", text: "Hi" },
  ],
  [
    "the owner writes to themselves",
    { remoteJid: "900@lid", remoteJidAlt: "100@s.whatsapp.net", fromMe: true },
    { conversation: "Hi" },
    { sender: { id: "100", isOwner: true }, text: "Hi" },
  ],
  [
    "the owner writes to a friend",
    { remoteJid: "101@s.whatsapp.net", fromMe: true },
    { conversation: "Hi" },
    undefined,
  ],
  ["the owner writes in a group", { remoteJid: group, ...ann, fromMe: true }, says("Hi"), undefined],
  [
    "a gateway answers the owner",
    { remoteJid: "900@lid", fromMe: true, id: newMessageId() },
    says("Hi"),
    undefined,
  ],
  [
    "a group talks",
    { remoteJid: group, ...ann },
    says("Hi"),
    { sender: { id: "101", isOwner }, group: { id: group, isForBot: false } },
  ],
  [
    "a group mentions the number",
    { remoteJid: group, ...ann },
    says("@900 Hi", { mentionedJid: ["900@lid"] }),
    { group: { isForBot: true }, to: group, text: "Hi" },
  ],
  [
    "a group answers the number",
    { remoteJid: group, ...ann },
    says("Hi", { participant: "100@s.whatsapp.net" }),
    { group: { isForBot: true }, text: "Hi" },
  ],
  [
    "a picture with words",
    { remoteJid: "101@s.whatsapp.net" },
    { imageMessage: { caption: "Look" } },
    { sender: { id: "101" }, text: expect.stringMatching(/^Look\n.*A picture came/s) },
  ],
  [
    "somebody forwards what another wrote",
    { remoteJid: "101@s.whatsapp.net" },
    says("Hi", { isForwarded: true }),
    { sender: { id: "101" }, text: expect.stringMatching(/^\(Forwarded, .*\n\n> Hi$/s) },
  ],
  [
    "somebody points at an earlier message",
    { remoteJid: "101@s.whatsapp.net" },
    says("Why?", { quotedMessage: { imageMessage: { caption: "Look" } } }),
    { text: "Why?", about: "Look" },
  ],
  ["a heart", { remoteJid: "101@s.whatsapp.net" }, { reactionMessage: { text: "❤" } }, undefined],
  ["a status", { remoteJid: "status@broadcast", ...ann }, { conversation: "Hi" }, undefined],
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

test("in a group an answer shows the message that it is for", () => {
  const key = { id: "1", remoteJid: group, ...ann }
  const message = {
    key,
    messageTimestamp: Date.now() / 1000,
    message: says("@900 Hi", { mentionedJid: ["900@lid"] }),
  }
  const quoted = quotedMessage(incomingOf(message, me, baileys)!)
  const { extendedTextMessage } = baileys.generateWAMessageFromContent(group, says("Hello"), {
    quoted,
    userJid: me.id,
  }).message!
  expect(extendedTextMessage!.contextInfo).toMatchObject({
    stanzaId: "1",
    participant: "901@lid",
    quotedMessage: { conversation: "@900 Hi" },
  })
})

test("a login is kept up to date, until another one takes its place", async () => {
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
