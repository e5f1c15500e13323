import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { ensureEntry } from "../sessions/index-file.ts"
import { appendMessage, appendRecord } from "../sessions/transcript.ts"
import { chatKey, ended, send, start, startWithProvider } from "../testing/chat.ts"
import { redCircle } from "../testing/services/red-circle.ts"
import { relocateMedia } from "./attached-files.ts"
import { readConversation } from "./conversation.ts"

test("the prompt names the attached files, and says which ones exist in the chat's folder", async () => {
  const { gateway, provider } = await startWithProvider([
    { says: [{ call: "write", input: { path: "letter.txt", content: "Dear Anna" } }] },
    { says: [{ text: "Done" }] },
  ])
  const [folder, sent] = ["work", "sent"].map(name => join(gateway.home, name)) as [string, string]
  for (const path of [folder, sent, join(folder, "plan.txt")]) mkdirSync(path)
  const attached = (id: string, name: string, content: string) => {
    writeFileSync(join(sent, id), content)
    return { type: "resource_link", uri: join(sent, id), name, _meta: { tarvo: { stagingId: id } } }
  }
  const inFolder = (name: string, content: string) => writeFileSync(join(folder, name), content)
  inFolder("costs.txt", "108 rows")
  inFolder("list.txt", "milk")
  const prompt = [
    { type: "text", text: "Correct them" },
    attached("1", "letter.txt", "Dear Ana"),
    attached("2", "costs.txt", "5 rows"),
    attached("3", "list.txt", "milk"),
    attached("4", "plan.txt", "A folder has this name"),
    attached("5", "letter.txt", "Dear Ann"),
    { ...attached("6", "photos", ""), mimeType: "application/x-directory" },
    // Another ACP client attaches a file in this form.
    { type: "resource_link", uri: "/home/me/notes.txt", name: "notes.txt" },
  ]
  await gateway.call("acp.create", { sessionKey: chatKey, cwd: folder })
  await gateway.call("acp.prompt", { sessionKey: chatKey, messageId: "a", prompt })
  await gateway.call("acp.prompt", {
    sessionKey: chatKey,
    messageId: "b",
    prompt: [{ type: "text", text: "Thanks" }],
  })

  const [first, , later] = provider.requests.map(({ body }) => body.messages[1].content)
  const taken = ". Another file in the folder of this chat has this name: a changed one needs a new name"
  expect(first.split("\n").slice(-5)).toEqual([
    `${sent}/1 is "letter.txt"`,
    `${sent}/2 is "costs.txt"${taken}`,
    `${sent}/3 is "list.txt", which lies in the folder of this chat too: changes belong into that file`,
    `${sent}/4 is "plan.txt"${taken}`,
    `${sent}/5 is "letter.txt"${taken}`,
  ])
  // By now, the agent has written a letter of its own there.
  expect(readFileSync(join(folder, "letter.txt"), "utf8")).toBe("Dear Anna")
  expect(later).toBe(first)
})

test("attached files still reach the model after the home folder was renamed", async () => {
  const { gateway, provider } = await startWithProvider([{ says: [{ text: "A circle" }] }])
  const image = redCircle.toString("base64")
  const letter = gateway.path("media", "outbound", "letter.txt")
  const message = `What is it?\n\n[media attached: ${letter} (text/plain) | ${letter}]`
  const attachments = [{ content: image, mimeType: "image/png", fileName: "a.png" }]
  await gateway.call("chat.send", { sessionKey: chatKey, message, idempotencyKey: "1", attachments })
  await ended(gateway, "1")
  await gateway.end()
  const home = `${gateway.home}-moved`
  renameSync(gateway.home, home)

  await send(await start({ home }), "Which colour?")
  const request = JSON.stringify(provider.requests.at(-1)!.body)
  expect(request).toContain(image)
  expect(request).toContain(`${home}/.brantlix/media/outbound/letter.txt (text/plain)`)
  expect(request).not.toContain(`${gateway.home}/`)
})

test("the model learns which of the interrupted calls may have taken effect", () => {
  const state = mkdtempSync(join(tmpdir(), "interrupted-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(state, { recursive: true })
  })
  const call = (id: string) => ({ type: "toolCall" as const, id, name: "exec", arguments: {} })
  ensureEntry(chatKey)
  appendMessage(chatKey, { role: "assistant", id: "a", timestamp: 0, content: [call("1"), call("2")] })
  appendRecord(chatKey, { type: "begun", id: "1", timestamp: "" })
  expect(readConversation(chatKey).slice(1)).toMatchObject([
    { toolCallId: "1", content: [{ text: "No result: the program stopped while this ran." }] },
    { toolCallId: "2", content: [{ text: "No result: the program stopped before this ran." }] },
  ])
})

test("relocateMedia also updates paths below a custom state folder", () => {
  vi.stubEnv("BRANTLIX_STATE_DIR", "/new/state")
  onTestFinished(() => void vi.unstubAllEnvs())
  const text = (home: string) => `See ${home}/state/media/outbound/a.png`
  expect(relocateMedia(text("/old"))).toBe(text("/new"))
})
