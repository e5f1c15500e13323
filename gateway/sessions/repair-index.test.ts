import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, test } from "vitest"
import { send, start } from "../testing/chat.ts"
import type { TestGateway } from "../testing/gateway.ts"

/** The session index after a crash, and after its deletion. */

const turns = [[{ text: "Here I am" }]]
const newHome = () => mkdtempSync(join(tmpdir(), "rescue-"))
const listOf = (gateway: TestGateway) => gateway.path("agents", "main", "sessions", "sessions.json")

async function chatsIn({ call }: TestGateway) {
  const { sessions } = await call("sessions.list")
  return sessions.map((chat: Record<string, string>) => [
    chat.key,
    chat.label ?? chat.derivedTitle,
    chat.lastMessagePreview,
  ])
}

test("after a crash, the session list has the title and the last reply of each chat", async () => {
  const before = await start({ home: newHome(), turns })
  await send(before, "An old question", "agent:main:old")
  await send(before, "Hello", "agent:main:a")
  before.setTurns([[{ text: "Once more" }]])
  await send(before, "Hello again", "agent:main:old")
  await before.end("SIGKILL")
  expect(await chatsIn(await start({ home: before.home }))).toEqual([
    ["agent:main:old", "An old question", "Once more"],
    ["agent:main:a", "Hello", "Here I am"],
  ])
})

test("a deleted session index is rebuilt, also with chats that have no folder", async () => {
  const before = await start({ home: newHome(), turns })
  const prompt = [{ type: "text", text: "In a folder" }]
  await before.call("acp.create", { sessionKey: "agent:main:a", cwd: before.home })
  await before.call("acp.prompt", { sessionKey: "agent:main:a", messageId: "a1", prompt })
  await send(before, "In none", "agent:main:b")
  const chats = (title: string) => [
    ["agent:main:b", "In none", "Here I am"],
    ["agent:main:a", title, "Here I am"],
  ]
  const list = JSON.parse(readFileSync(listOf(before), "utf8"))
  list["agent:main:a"].label = "The user's name"
  writeFileSync(listOf(before), JSON.stringify(list))
  expect(await chatsIn(before)).toEqual(chats("The user's name"))

  rmSync(listOf(before))
  expect(await chatsIn(before)).toEqual(chats("The user's name"))
  await before.end()
  rmSync(listOf(before))
  const after = await start({ home: before.home })
  expect(await chatsIn(after)).toEqual(chats("In a folder"))
  expect(readdirSync(dirname(listOf(after))).filter(name => name.includes("sessions.json"))).toHaveLength(1)
})
