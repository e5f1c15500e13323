import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { chat, prompt, results, send, start } from "../testing/chat.ts"
import { toolContext } from "../testing/tool-context.ts"
import { versionOf } from "./text-file.ts"
import { write } from "./write.ts"

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "write-"))
})
afterEach(() => rmSync(folder, { recursive: true }))

test.each([
  ["one\r\ntwo\r\n", "1\n2\n", "1\r\n2\r\n"],
  ["one\r\n", "1\r\n2\n", "1\r\n2\r\n"],
  ["one\ntwo", "1\r\n2", "1\r\n2"],
  ["", "1\n2", "1\n2"],
])("over %j, %j becomes %j", async (before, content, after) => {
  const path = join(folder, "a.txt")
  writeFileSync(path, before)
  const result = await write.run({ path, content }, { ...toolContext(folder), knownVersion: versionOf })
  expect(readFileSync(path, "utf8")).toBe(after)
  expect(result).toMatchObject({ details: { modified: 1, before } })
})

test("a file that the chat has not read whole is refused before the user is asked", async () => {
  const path = join(folder, "list.txt")
  writeFileSync(path, "the\nuser's")
  writeFileSync(join(folder, "empty.txt"), "")
  const replace = { tool: { name: "write", input: { path, content: "new" } } }
  const fill = { tool: { name: "write", input: { path: join(folder, "empty.txt"), content: "new" } } }
  const read = { tool: { name: "read", input: { path } } }
  const readPart = { tool: { name: "read", input: { path, limit: 1 } } }
  const gateway = await start({ turns: [[replace, readPart, replace, read, replace, fill]] })
  const answered = prompt(gateway, "Go")
  const { questionId } = await gateway.event("acp.question")
  const refused = `${path} exists already: read all of it first, or change a part of it with edit.`
  expect(results(gateway).map(({ content }) => content[0].text)).toEqual([
    refused,
    "the",
    refused,
    "the\nuser's",
  ])
  await gateway.call("acp.answer", { questionId, optionId: "always" })
  await answered
  expect(readFileSync(path, "utf8")).toBe("new")
  expect(readFileSync(join(folder, "empty.txt"), "utf8")).toBe("new")
})

test("what can't be read is replaced only with the user's word, each time", async () => {
  const files = { "a.bin": Buffer.from([80, 75, 0, 1]), "latin.txt": Buffer.from("Müller", "latin1") }
  const gateway = await start()
  const project = join(gateway.home, "project")
  mkdirSync(project)
  const calls = Object.entries(files).map(([path, bytes]) => {
    writeFileSync(join(project, path), bytes)
    return { tool: { name: "write", input: { path, content: "new" } } }
  })
  gateway.setTurns([[...calls], [...calls]])
  await gateway.call("acp.create", { sessionKey: chat, cwd: project })
  await send(gateway, "Go")
  for (const { content } of results(gateway)) expect(content[0].text).toMatch(/^Not allowed: .+ as text$/)

  const text = [{ type: "text", text: "Go" }]
  const answered = gateway.call("acp.prompt", { sessionKey: chat, messageId: "m", prompt: text })
  for (const [index, optionId] of ["reject", "allow"].entries()) {
    const question = () => gateway.events.filter(({ event }) => event === "acp.question")[index]?.payload
    const { questionId, toolCall, options } = await gateway.until(question)
    expect(toolCall.title).toContain("(exists already and cannot be read as text)")
    expect(options).toHaveLength(2)
    await gateway.call("acp.answer", { questionId, optionId })
  }
  await answered
  expect(readFileSync(join(project, "a.bin"))).toEqual(files["a.bin"])
  expect(readFileSync(join(project, "latin.txt"), "utf8")).toBe("new")
})
