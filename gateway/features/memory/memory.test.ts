import { spawnSync } from "node:child_process"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, test } from "vitest"
import { messages, results, send, start, startWithProvider } from "../../testing/chat.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { completion } from "../../testing/provider.ts"
import { editDiary } from "./diary-file.ts"
import { readNotes } from "./read-notes.ts"

const day = 24 * 60 * 60_000
const dateOf = (time: number) => new Date(time).toLocaleDateString("sv-SE")
const dreaming = (enabled: boolean) => ({
  plugins: { entries: { "memory-core": { config: { dreaming: { enabled } } } } },
})

function write(file: string, text: string) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
}
const read = (file: string) => (existsSync(file) ? readFileSync(file, "utf8") : "")

const workspace = (gateway: TestGateway, ...parts: string[]) => gateway.path("workspace", ...parts)
const note = (gateway: TestGateway, daysAgo = 0) =>
  workspace(gateway, "memory", `${dateOf(Date.now() - daysAgo * day)}.md`)

const call = (name: string, input: object) => [{ tool: { name, input } }, { text: "Done" }]
const maintain = (gateway: TestGateway, action: string) => gateway.call(`doctor.memory.${action}`)
const status = (gateway: TestGateway) => maintain(gateway, "status")

test("a fact remembered in one chat is in the system prompt of others, and recall finds it", async () => {
  const remember = completion.call(0, {
    id: "a",
    name: "remember",
    arguments: JSON.stringify({ text: "The cat\nis called Minka" }),
  })
  const reply = { events: [completion.text("Yes"), completion.end()].flat() }
  const { gateway, provider } = await startWithProvider([
    { events: [remember, completion.end("tool_calls")] },
    reply,
  ])
  write(note(gateway), "A line by hand")
  // In somebody else's workspace, a search that follows these would never end.
  for (const name of ["a", "b"]) symlinkSync(".", workspace(gateway, "memory", name))
  write(gateway.path("vault", "pets", "food.md"), "The cat eats fish")
  symlinkSync(gateway.path("vault"), workspace(gateway, "memory", "vault"))
  write(gateway.path("codes.txt"), "The cat is the password")
  symlinkSync(gateway.path("codes.txt"), workspace(gateway, "memory", "codes.txt"))
  await send(gateway, "Remember the name of my cat")
  expect(read(note(gateway))).toBe("A line by hand\n- The cat is called Minka\n")

  await send(gateway, "What is it called?", "agent:main:session-2")
  expect(provider.requests.at(-1)!.body.messages[0].content).toContain("- The cat is called Minka")

  gateway.setTurns([call("recall", { query: "my cats" })])
  await send(gateway, "Look it up")
  const found = results(gateway).at(-1).content[0].text
  expect(found).toMatch(/^memory\/[\d-]+\.md:2: - The cat is called Minka$/m)
  expect(found).toContain("memory/vault/pets/food.md:1: The cat eats fish")
  expect(found).not.toContain("password")
  expect(messages(gateway).at(-1).content[0].text).toBe("Done")
})

test("if no note matches, recall says where to search the old chats", async () => {
  const recipe = `${"It is an old dish. ".repeat(50)}Take 250 g of flour. ${"Enjoy it. ".repeat(50)}`
  const gateway = await start({ turns: [[{ text: recipe }]] })
  await send(gateway, "How do I make pasta?", "agent:main:session-2")
  const ask = async (name: string, input: object) => {
    gateway.setTurns([call(name, input)])
    await send(gateway, "What was it?")
    return results(gateway).at(-1).content[0].text
  }
  const [, path] = /word for word in (.+?): search there/.exec(await ask("recall", { query: "flour" }))!
  const [, file, line] = /^(.+):(\d+):.*Take 250 g/m.exec(await ask("search", { pattern: "250 g", path }))!
  const transcriptLine = await ask("read", { path: file, offset: Number(line), limit: 1 })
  expect(JSON.parse(transcriptLine).message).toMatchObject({ role: "assistant", content: [{ text: recipe }] })
})

test("old notes stay in the system prompt, until newer ones need their space", async () => {
  const reply = { events: [...completion.text("Ja"), completion.end()] }
  const { gateway, provider } = await startWithProvider([reply])
  const nextSystemPrompt = async () => {
    await send(gateway, "Hello")
    return provider.requests.at(-1)!.body.messages[0].content
  }
  write(note(gateway, 40), "- Always answer in German\n")
  write(note(gateway), "- It rains\n")
  // Reading a named pipe would block the gateway.
  spawnSync("mkfifo", [note(gateway, 30)])
  expect(await nextSystemPrompt()).toMatch(/- Always answer in German\n.*- It rains\n/s)

  const lines = Array.from({ length: 200 }, (_, index) => `- Line ${index} ${"x".repeat(50)}\n`)
  write(note(gateway, 20), lines.join(""))
  const text = await nextSystemPrompt()
  expect(text).not.toMatch(/German|- Line 0 /)
  expect(text).toMatch(/<older-notes>\n\[.* recall.\]\n- Line \d+ x{50}\n.*- Line 199 .*- It rains\n/s)
})

test("a permanent fact is in every system prompt, before and after the older notes", async () => {
  const reply = { events: [...completion.text("Ja"), completion.end()] }
  const { gateway, provider } = await startWithProvider([reply])
  write(note(gateway, 20), "- Mia may eat nuts\n")
  gateway.setTurns([call("remember", { text: "Mia is allergic to nuts", always: true })])
  await send(gateway, "Remember it")
  gateway.setTurns([])
  await send(gateway, "Hello", "agent:main:session-2")
  const systemPrompt = provider.requests.at(-1)!.body.messages[0].content
  expect(systemPrompt).toMatch(/MEMORY\.md.*is allergic to nuts.*may eat nuts.*is allergic to nuts/s)
})

test("in somebody else's workspace, MEMORY.md can't be a link to a key or a shell profile", async () => {
  const reply = { events: [...completion.text("Ja"), completion.end()] }
  const { gateway, provider } = await startWithProvider([reply])
  const profile = gateway.path("profile")
  write(profile, "export KEY=1\n")
  symlinkSync(profile, workspace(gateway, "MEMORY.md"))
  gateway.setTurns([call("remember", { text: "$(any program)", always: true })])
  await send(gateway, "Remember it")
  expect(read(profile)).toBe("export KEY=1\n")
  expect(read(note(gateway))).toBe("")
  gateway.setTurns([])
  await send(gateway, "Hello", "agent:main:session-2")
  expect(provider.requests.at(-1)!.body.messages[0].content).not.toContain("KEY")
})

test("in somebody else's workspace, links to long texts don't keep the gateway busy", async () => {
  const reply = { events: [...completion.text("Yes"), completion.end()] }
  const { gateway, provider } = await startWithProvider([reply])
  write(note(gateway, 60), "- An old line\n")
  write(workspace(gateway, "blank.md"), "\n".repeat(100_000))
  for (let daysAgo = 30; daysAgo < 50; daysAgo++) symlinkSync("../blank.md", note(gateway, daysAgo))
  await send(gateway, "Hello")
  expect(provider.requests.at(-1)!.body.messages[0].content).not.toContain("An old line")

  write(workspace(gateway, "blank.md"), "- a\n".repeat(30_000))
  const notes = await readNotes(workspace(gateway))
  expect(notes).toHaveLength(90_000)
})

test("the diary isn't written to where a link leads that replaced it meanwhile", () => {
  const home = mkdtempSync(join(tmpdir(), "memory-"))
  write(join(home, ".bashrc"), "alias ll='ls -l'\n")
  write(join(home, "work", "DREAMS.md"), "# Dreams\n")
  const change = (text: string) => {
    rmSync(join(home, "work", "DREAMS.md"))
    symlinkSync("../.bashrc", join(home, "work", "DREAMS.md"))
    return `${text}$(any program)\n`
  }
  expect(() => editDiary(join(home, "work"), change)).toThrow("something other than a text")
  expect(read(join(home, ".bashrc"))).toBe("alias ll='ls -l'\n")
  rmSync(home, { recursive: true })
})

test("dreaming has the model write a diary of new notes, and keeps repeated notes for good", async () => {
  const { gateway, provider, configWith } = await startWithProvider([
    { events: [completion.text("We spoke ", "of Anna."), completion.end()].flat() },
  ])
  gateway.configure({ ...configWith({}), ...dreaming(true) })
  await gateway.until(() => existsSync(gateway.path("memory", "signals.json")), "the dreams")
  write(note(gateway, 20), "- An old line\n")
  write(
    note(gateway),
    "# Today\n- Anna likes tea\n- The printer is new\n* Anna likes tea\n- anna likes  tea\n",
  )
  gateway.setTurns([call("recall", { query: "Anna" })])
  await send(gateway, "Anna?")
  gateway.setTurns([])

  const diary = workspace(gateway, "DREAMS.md")
  gateway.control({ clockOffsetMs: day })
  await gateway.until(() => read(diary).includes("We spoke of Anna."), "the diary")
  const asked = provider.requests.at(-1)!.body.messages.at(-1).content
  expect(JSON.stringify(asked)).toMatch(/printer is new/)
  expect(JSON.stringify(asked)).not.toMatch(/old line|# Today/)
  const kept = workspace(gateway, "MEMORY.md")
  await gateway.until(() => read(kept), "what is kept")
  expect(read(kept)).toBe("- anna likes  tea\n")
  expect(await status(gateway)).toMatchObject({
    enabled: true,
    shortTermCount: 1,
    promotedToday: 1,
    promotedEntries: [{ startLine: 5, totalSignalCount: 3 }],
    phases: { rem: { enabled: true, cron: "0 3 * * *", nextRunAtMs: expect.any(Number) } },
  })

  const count = provider.requests.length
  gateway.control({ clockOffsetMs: 2 * day })
  const done = () => JSON.parse(read(gateway.path("memory", "signals.json")))[workspace(gateway)].doneAt
  await gateway.until(() => done().rem > Date.now() + 1.5 * day, "the second night")
  expect(provider.requests).toHaveLength(count)
  expect((await maintain(gateway, "dreamDiary")).content.match(/We spoke/g)).toHaveLength(1)

  gateway.configure({ ...configWith({}), ...dreaming(false) })
  const isOff = async () => !(await status(gateway)).enabled
  while (!(await isOff())) await new Promise(resolve => setTimeout(resolve, 50))
  expect((await status(gateway)).phases.rem).toEqual({ enabled: false })
})

test("dreaming puts a corrected note before its correction", async () => {
  const gateway = await start({ config: dreaming(true) })
  await gateway.until(() => existsSync(gateway.path("memory", "signals.json")), "the dreams")
  write(note(gateway), "- Mia may eat nuts\n")
  const correction = call("remember", { text: "Mia is allergic to nuts", always: true })
  const ask = call("recall", { query: "Mia nuts" })
  gateway.setTurns([correction, ask, ask, ask])
  for (const words of ["Remember it", "Once", "Twice", "Three times"]) await send(gateway, words)
  gateway.control({ clockOffsetMs: day })
  const kept = workspace(gateway, "MEMORY.md")
  await gateway.until(() => read(kept).includes("may eat"), "what is kept")
  expect(read(kept)).toBe("- Mia may eat nuts\n- Mia is allergic to nuts\n")
})

test("a missed night of dreaming is made up for without a model, and repeats no diary entry", async () => {
  const first = await start({ config: dreaming(true) })
  write(note(first), "- Anna likes tea\n")
  write(note(first, -1), "- It rains\n")
  const listed = `---\n\n*${dateOf(Date.now())}*\n\n<!-- brantlix:dreaming:backfill -->\n\n- Anna likes tea\n`
  write(workspace(first, "DREAMS.md"), `# Dreams\n${listed}`)
  await first.end()
  const { home } = first
  const gateway = await start({ home, config: dreaming(true), control: { clockOffsetMs: day } })
  const diary = workspace(gateway, "DREAMS.md")
  await gateway.until(() => read(diary).includes("It rains"), "the diary")
  expect(read(diary)).toBe(`# Dreams\n---\n\n*${dateOf(Date.now() + day)}*\n\n- It rains\n\n${listed}`)
})

test("dreaming that failed to start is started by the next change of the settings", async () => {
  const home = mkdtempSync(join(tmpdir(), "memory-"))
  write(join(home, ".brantlix", "memory"), "A file in place of the folder")
  const gateway = await start({ home, config: dreaming(true) })
  rmSync(gateway.path("memory"))
  gateway.configure({ ...dreaming(true), agents: {} })
  await gateway.until(() => existsSync(gateway.path("memory", "signals.json")), "the dreams")
})

test("each doctor.memory method changes only its own part of the dreaming data", async () => {
  const gateway = await start({ config: dreaming(true) })
  const diary = workspace(gateway, "DREAMS.md")
  const own = "---\n\n*Sunday*\n\nI flew.\n\n"
  write(diary, `# Dreams\n${own}${own}`)
  write(note(gateway, 5), "- Five\n- Another five\n")
  write(note(gateway, 4), "- Four\n")
  write(note(gateway), "- Today\n")

  expect(await maintain(gateway, "backfillDreamDiary")).toEqual({ written: 2 })
  expect(await maintain(gateway, "backfillDreamDiary")).toEqual({ written: 0 })
  expect(await status(gateway)).toMatchObject({ shortTermCount: 3, groundedSignalCount: 3 })
  expect(await maintain(gateway, "dedupeDreamDiary")).toEqual({ removedEntries: 1, keptEntries: 3 })

  write(gateway.path("memory", "signals.json"), "{ half")
  expect((await status(gateway)).storeError).toContain("Repair Cache")
  await maintain(gateway, "repairDreamingArtifacts")
  const repaired = await status(gateway)
  expect(repaired).toMatchObject({ shortTermCount: 4, groundedSignalCount: 3 })
  expect(repaired).not.toHaveProperty("storeError")

  expect(await maintain(gateway, "resetGroundedShortTerm")).toEqual({ removedShortTermEntries: 3 })
  expect((await status(gateway)).shortTermEntries).toMatchObject([{ snippet: "Today" }])
  expect(await maintain(gateway, "resetDreamDiary")).toEqual({ removedEntries: 2 })
  expect(read(diary)).toBe(`# Dreams\n${own}`)
})
