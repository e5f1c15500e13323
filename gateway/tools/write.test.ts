import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { chatKey, prompt, results, send, start, startWithProvider } from "../testing/chat.ts"
import { completion } from "../testing/provider.ts"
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
])("write adapts line endings: over %j, %j becomes %j", async (before, content, after) => {
  const path = join(folder, "a.txt")
  writeFileSync(path, before)
  const result = await write.run({ path, content }, { ...toolContext(folder), knownVersion: versionOf })
  expect(readFileSync(path, "utf8")).toBe(after)
  expect(result).toMatchObject({ details: { modified: 1, before } })
})

test.each([
  ["id,sum\n25332000000123456781,1\n", /15 digits.*CSV:44,/],
  ['id,sum\n="25332000000123456781",1\n', /sum.csv"/],
  ["Name;Ort\nMüller;Köln, Süd\n", /U\+FEFF.*CSV:59,/],
])("write tells what a spreadsheet would do to the new CSV file %j", async (content, note) => {
  const context = { ...toolContext(folder), knownVersion: versionOf }
  const result = await write.run({ path: join(folder, "sum.csv"), content }, context)
  expect(JSON.stringify(result)).toMatch(note)
})

test("write refuses a file that wasn't read completely, without asking the user", async () => {
  const path = join(folder, "list.txt")
  writeFileSync(path, "the\nuser's")
  writeFileSync(join(folder, "empty.txt"), "")
  const replace = { tool: { name: "write", input: { path, content: "new" } } }
  const fill = { tool: { name: "write", input: { path: join(folder, "empty.txt"), content: "new" } } }
  const read = { tool: { name: "read", input: { path } } }
  const readPart = { tool: { name: "read", input: { path, limit: 1 } } }
  const gateway = await start({ turns: [[replace, readPart, replace, read, replace, fill]] })
  const runEnd = prompt(gateway, "Go")
  const { questionId } = await gateway.event("acp.question")
  const refused = `${path} exists already: read all of it and write it in your next answer, or change a part of it with edit.`
  expect(results(gateway).map(({ content }) => content[0].text)).toEqual([
    refused,
    "the",
    `Only a part of ${path} was read: change it with edit.`,
    "the\nuser's",
  ])
  await gateway.call("acp.answer", { questionId, optionId: "always" })
  await runEnd
  expect(readFileSync(path, "utf8")).toBe("new")
  expect(readFileSync(join(folder, "empty.txt"), "utf8")).toBe("new")
})

const call = (name: string, input: object) => ({ tool: { name, input } })
const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}\n`).join("")

test("write replaces only files whose whole content the chat has seen", async () => {
  const gateway = await start()
  const path = (name: string) => gateway.path("workspace", name)
  const write = (name: string) => call("write", { path: name, content: "new" })
  const read = (name: string) => call("read", { path: name })
  const edit = (name: string) =>
    call("edit", { path: name, edits: [{ oldText: "line 1\n", newText: "changed\n" }] })
  const patch = (text: string) => call("apply_patch", { input: `*** Begin Patch\n${text}\n*** End Patch` })
  const known = {
    "read and changed": [read, edit],
    "written and changed": [edit],
    "patched.txt": [read, () => patch("*** Update File: patched.txt\n-line 1\n+changed")],
    "added.txt": [() => patch("*** Add File: added.txt\n+a")],
  }
  const unknown = {
    "too long": [read],
    "only changed": [edit],
    "moved.txt": [() => patch("*** Update File: source.txt\n*** Move to: moved.txt\n-line 1")],
  }
  for (const name of ["read and changed", "patched.txt", "only changed", "source.txt"])
    writeFileSync(path(name), lines(3))
  writeFileSync(path("too long"), lines(20_000))
  const steps = Object.entries({ ...known, ...unknown }).flatMap(([name, before]) => [
    ...before.map(make => make(name)),
    write(name),
  ])
  gateway.setTurns([[call("write", { path: "written and changed", content: lines(3) }), ...steps]])
  await send(gateway, "Go")
  for (const name of Object.keys(known)) expect(readFileSync(path(name), "utf8")).toBe("new")
  for (const name of Object.keys(unknown)) expect(readFileSync(path(name), "utf8")).toContain("line 2\n")
  const refusals = results(gateway).filter(({ isError }) => isError)
  expect(refusals.map(({ content }) => content[0].text)).toEqual(
    Object.keys(unknown).map(name => `Only a part of ${path(name)} was read: change it with edit.`),
  )
})

/** Builds a model's reply that calls these tools for `a.txt`. */
const callsOf = (...calls: [name: string, input?: object][]) => ({
  events: [
    ...calls.map(([name, input], index) =>
      completion.call(index, { id: name, name, arguments: JSON.stringify({ path: "a.txt", ...input }) }),
    ),
    completion.end("tool_calls"),
  ],
})
const textReply = (text: string) => ({ events: [...completion.text(text), completion.end()] })
const replace: [string, object] = ["write", { content: "new" }]

test("a file whose content was shortened for a small model can't be replaced", async () => {
  const turn = [callsOf(["read"]), callsOf(replace), textReply("Done")]
  const models = [8000, 80_000].map(contextWindow => ({ id: `of-${contextWindow}`, contextWindow }))
  const { gateway, provider } = await startWithProvider([...turn], { models }, { model: "acme/of-8000" })
  const file = gateway.path("workspace", "a.txt")
  writeFileSync(file, lines(1500))
  await send(gateway, "Go")
  expect(readFileSync(file, "utf8")).toBe(lines(1500))
  expect(results(gateway).at(-1).content[0].text).toContain("Only a part")

  provider.play(...turn)
  await gateway.call("sessions.patch", { key: chatKey, model: "acme/of-80000" })
  await send(gateway, "Go")
  expect(readFileSync(file, "utf8")).toBe("new")
})

test("write replaces a file that a command has shown whole, but not in the same reply", async () => {
  const show: [string, object] = ["exec", { path: undefined, command: "cd . && ls && cat a.txt" }]
  const { gateway, provider } = await startWithProvider([callsOf(show, replace), textReply("Done")])
  const file = join(gateway.home, "a.txt")
  writeFileSync(file, lines(3))
  await prompt(gateway, "Go")
  expect(readFileSync(file, "utf8")).toBe(lines(3))

  provider.play(callsOf(replace), textReply("Done"))
  await prompt(gateway, "Go on")
  expect(readFileSync(file, "utf8")).toBe("new")
})

test.each([
  ["was read only in the same reply", [callsOf(["read"], replace)]],
  [
    "is known only from a summary",
    [
      callsOf(["read"]),
      { status: 400, message: "maximum context length" },
      textReply("Summary"),
      callsOf(replace),
    ],
  ],
])("write refuses a file that %s", async (_name, steps) => {
  const { gateway } = await startWithProvider([...steps, textReply("Done")])
  const file = gateway.path("workspace", "a.txt")
  writeFileSync(file, lines(3))
  await send(gateway, "Go")
  expect(results(gateway).at(-1).content[0].text).toContain("read all of it and")
  expect(readFileSync(file, "utf8")).toBe(lines(3))
})

test("replacing a file that can't be read as text needs permission each time", async () => {
  const files = { "a.bin": Buffer.from([80, 75, 0, 1]), "b.bin": Buffer.from([80, 75, 0, 2]) }
  const gateway = await start()
  const project = join(gateway.home, "project")
  mkdirSync(project)
  const calls = Object.entries(files).map(([path, bytes]) => {
    writeFileSync(join(project, path), bytes)
    return { tool: { name: "write", input: { path, content: "new" } } }
  })
  gateway.setTurns([[...calls], [...calls]])
  await gateway.call("acp.create", { sessionKey: chatKey, cwd: project })
  await send(gateway, "Go")
  for (const { content } of results(gateway)) expect(content[0].text).toMatch(/^Not allowed: .+ as text$/)

  const text = [{ type: "text", text: "Go" }]
  const runEnd = gateway.call("acp.prompt", { sessionKey: chatKey, messageId: "m", prompt: text })
  for (const [index, optionId] of ["reject", "allow"].entries()) {
    const question = () => gateway.events.filter(({ event }) => event === "acp.question")[index]?.payload
    const { questionId, toolCall, options } = await gateway.until(question)
    expect(toolCall.title).toContain("(exists already and cannot be read as text)")
    expect(options).toHaveLength(2)
    await gateway.call("acp.answer", { questionId, optionId })
  }
  await runEnd
  expect(readFileSync(join(project, "a.bin"))).toEqual(files["a.bin"])
  expect(readFileSync(join(project, "b.bin"), "utf8")).toBe("new")
})
