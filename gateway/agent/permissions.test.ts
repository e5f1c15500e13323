import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { chatKey, prompt, results, send, start } from "../testing/chat.ts"
import type { TestGateway } from "../testing/gateway.ts"
import type { Sent } from "../testing/socket.ts"

const run = (command: string) => ({ tool: { name: "exec", input: { command } } })
const updates = (gateway: TestGateway) =>
  gateway.events.filter(one => one.event === "acp.update").map(one => one.payload.update)

async function answerNext(gateway: TestGateway, optionId: string, before = 0) {
  const question = await gateway.until(
    () => gateway.events.filter(one => one.event === "acp.question")[before],
  )
  await gateway.call("acp.answer", { questionId: question.payload.questionId, optionId })
}

test("permission for the chat covers only the same command, and a rejected one doesn't run", async () => {
  const gateway = await start({
    turns: [[run("touch one")], [run("echo x >> two"), run("echo x >> two"), run("touch three")]],
  })
  const first = prompt(gateway, "Go")
  await answerNext(gateway, "reject")
  await first
  expect(existsSync(join(gateway.home, "one"))).toBe(false)
  expect(results(gateway)[0]).toMatchObject({ isError: true, details: { status: "failed" } })

  const second = prompt(gateway, "Go on")
  await answerNext(gateway, "always", 1)
  await answerNext(gateway, "reject", 2)
  await second
  expect(readFileSync(join(gateway.home, "two"), "utf8")).toBe("x\nx\n")
  expect(existsSync(join(gateway.home, "three"))).toBe(false)
  expect(updates(gateway).at(-1)).toMatchObject({ status: "failed", title: "exec: touch three" })
})

test("after two questions, all commands can be allowed until the answer is done or has failed", async () => {
  const commands = ["one", "two", "three", "four"].map(name => run(`touch ${name}`))
  const gateway = await start({
    turns: [[...commands, { error: { message: "The model is gone" } }], [run("touch five")]],
  })
  const first = prompt(gateway, "Go", "retried").catch(() => {})
  await answerNext(gateway, "allow")
  await answerNext(gateway, "all", 1)
  await answerNext(gateway, "all", 2)
  await first
  const second = prompt(gateway, "Go", "retried")
  await answerNext(gateway, "reject", 3)
  await second
  const isThere = (name: string) => existsSync(join(gateway.home, name))
  expect(["one", "two", "three", "four", "five"].map(isThere)).toEqual([true, false, true, true, false])
  const { options } = gateway.events.findLast(one => one.event === "acp.question")!.payload
  expect(options.map((option: Sent) => option.optionId)).toEqual(["allow", "always", "reject", "all"])
})

test("a command stays pending until it is allowed, also in a chat that is loaded meanwhile", async () => {
  const gateway = await start({ turns: [[run("sleep 0")]] })
  const asked = prompt(gateway, "Go")
  const { questionId } = await gateway.event("acp.question")
  const states = () => updates(gateway).flatMap(({ status }) => status ?? [])
  expect(states()).toEqual(["in_progress", "pending"])
  await gateway.call("acp.load", { sessionKey: chatKey, cwd: gateway.home })
  expect(states().at(-1)).toBe("pending")
  await gateway.call("acp.answer", { questionId, optionId: "allow" })
  await asked
  expect(states().slice(-2)).toEqual(["in_progress", "completed"])
})

test("writing below .git asks each time, and is refused if nobody can be asked", async () => {
  const write = { tool: { name: "write", input: { path: ".git/hooks/pre-commit", content: "x" } } }
  const gateway = await start({ turns: [[write, write], [write]] })
  const asked = prompt(gateway, "Go")
  for (const count of [0, 1]) await answerNext(gateway, "always", count)
  await asked
  const questions = gateway.events.filter(one => one.event === "acp.question")
  expect(questions.map(one => one.payload.options.map((option: Sent) => option.optionId))).toEqual([
    ["allow", "reject"],
    ["allow", "reject"],
  ])
  await send(gateway, "Go")
  expect(results(gateway).at(-1).content[0].text).toContain("Not allowed")
  expect(existsSync(join(gateway.home, ".git"))).toBe(false)
})

test("write doesn't replace a file that has changed since the agent read it", async () => {
  const write = (content: string) => ({ tool: { name: "write", input: { path: "a.txt", content } } })
  const read = { tool: { name: "read", input: { path: "a.txt" } } }
  const gateway = await start({
    turns: [
      [read, write("one"), write("two")],
      [write("three")],
      [read, write("four")],
      [read, write("five")],
    ],
  })
  const file = join(gateway.home, "a.txt")
  writeFileSync(file, "before")
  await prompt(gateway, "Go")
  expect(readFileSync(file, "utf8")).toBe("two")
  // The page needs the old content to show what has changed.
  expect(results(gateway).map(({ details }) => details.before)).toEqual([undefined, "before", "one"])
  writeFileSync(file, "the user's")
  await prompt(gateway, "Go")
  expect(results(gateway).at(-1).content[0].text).toBe(
    `${file} has changed since you read it: read it again.`,
  )
  expect(readFileSync(file, "utf8")).toBe("the user's")
  await prompt(gateway, "Go")
  expect(readFileSync(file, "utf8")).toBe("four")
  // Too long to be shown whole: another read wouldn't help.
  writeFileSync(file, "the user's\n".repeat(9000))
  await prompt(gateway, "Go")
  expect(results(gateway).at(-1).content[0].text).toContain("Only a part")
})

test("calling a tool that the chat doesn't offer fails with the names of those it does", async () => {
  const image = { tool: { name: "image_generate", input: { prompt: "A cat" } } }
  const skill = { tool: { name: "skill_workshop", input: { action: "list" } } }
  const gateway = await start({ turns: [[image, skill]] })
  await send(gateway, "Go")
  for (const { toolName, content } of results(gateway)) {
    const [, named, others] = /^There is no tool "(.+)", only (.+)$/.exec(content[0].text) ?? []
    expect(named).toBe(toolName)
    expect(others).not.toMatch(/image_generate|skill_workshop/)
  }
  expect(results(gateway)).toHaveLength(2)
})

test("recovering a run repeats its open question", async () => {
  const gateway = await start({ turns: [[run("touch one")]] })
  const answer = prompt(gateway, "Go", "asked")
  await gateway.event("acp.question")
  const recover = { sessionKey: chatKey, runId: "asked", reason: "finalization_stalled" }
  expect(await gateway.call("chat.recover", recover)).toEqual({ accepted: true, state: "recovering" })
  await answerNext(gateway, "allow", 1)
  expect(await answer).toEqual({ stopReason: "end_turn" })
  expect(existsSync(join(gateway.home, "one"))).toBe(true)
})

test("writing outside the chat's folder needs permission, and is refused if nobody can be asked", async () => {
  const steps = [{ tool: { name: "write", input: { path: "~/../gateway-outside.txt", content: "x" } } }]
  const gateway = await start({ turns: [steps] })
  const asked = prompt(gateway, "Go")
  await answerNext(gateway, "reject")
  await asked
  await send(gateway, "Go")
  expect(existsSync(join(gateway.home, "..", "gateway-outside.txt"))).toBe(false)
  expect(results(gateway)[1].content[0].text).toContain("Not allowed")
})

test("a patch fails if a link has replaced the file's folder while its question was open", async () => {
  const root = mkdtempSync(join(tmpdir(), "permissions-"))
  const [team, own] = [join(root, "team"), join(root, "own")]
  const patch = `*** Begin Patch\n*** Delete File: ${team}/a.txt\n*** End Patch`
  const gateway = await start({ turns: [[{ tool: { name: "apply_patch", input: { input: patch } } }]] })
  for (const folder of [team, own]) {
    mkdirSync(folder)
    writeFileSync(join(folder, "a.txt"), "x")
  }
  const asked = prompt(gateway, "Go")
  await gateway.event("acp.question")
  rmSync(team, { recursive: true })
  symlinkSync(own, team)
  await answerNext(gateway, "allow")
  await asked
  expect(existsSync(join(own, "a.txt"))).toBe(true)
  expect(results(gateway)[0].content[0].text).toContain("replaced by somebody else")
  rmSync(root, { recursive: true })
})

test.each([
  [{ security: "full", ask: "off" }, true],
  [{ security: "full", ask: "always" }, false],
  [undefined, false],
])("if nobody can be asked, the settings decide whether a command runs: %o", async (exec, runs) => {
  const gateway = await start({ config: { tools: { exec } }, turns: [[run("touch ran")]] })
  await send(gateway, "Go")
  expect(existsSync(gateway.path("workspace", "ran"))).toBe(runs)
})

const write = (path: string) => ({ tool: { name: "write", input: { path, content: "x" } } })

/** Runs a prompt in this folder, rejects all of its questions, and returns them. */
async function questionsIn(cwd: string, gateway: TestGateway): Promise<Sent[]> {
  const questions = () => gateway.events.filter(one => one.event === "acp.question")
  await gateway.call("acp.create", { sessionKey: chatKey, cwd })
  const text = { type: "text", text: "Go" }
  let isOver = false
  const over = gateway
    .call("acp.prompt", { sessionKey: chatKey, messageId: `asked-${Date.now()}`, prompt: [text] })
    .finally(() => (isOver = true))
  for (let count = 0; ; count++) {
    await gateway.until(() => isOver || questions().length > count)
    if (isOver) break
    const { questionId } = questions()[count]!.payload
    await gateway.call("acp.answer", { questionId, optionId: "reject" })
  }
  await over
  return questions().map(({ payload }) => payload)
}

test("writing asks if somebody has put a link in the place of the chat's folder", async () => {
  const root = mkdtempSync(join(tmpdir(), "shared-"))
  const [project, own] = [join(root, "project"), join(root, "own")]
  for (const folder of [project, own]) mkdirSync(folder)
  const gateway = await start({ turns: [[write("a.txt")], [write("b.txt")]] })
  expect(await questionsIn(project, gateway)).toEqual([])
  renameSync(project, join(root, "moved"))
  symlinkSync(own, project)
  const questions = await questionsIn(project, gateway)
  expect(questions.map(({ toolCall }) => toolCall.title)).toEqual([`write: ${join(own, "b.txt")}`])
  expect(readdirSync(own)).toEqual([])
  rmSync(root, { recursive: true })
})

test("permission to write in one folder doesn't cover a patch that also writes in another", async () => {
  const root = mkdtempSync(join(tmpdir(), "permissions-"))
  const patch = `*** Begin Patch\n*** Add File: ${root}/one/b\n+x\n*** Add File: ${root}/two/b\n+x\n*** End Patch`
  const gateway = await start({
    turns: [[write(join(root, "one/a")), { tool: { name: "apply_patch", input: { input: patch } } }]],
  })
  const asked = prompt(gateway, "Go")
  await answerNext(gateway, "always")
  await answerNext(gateway, "reject", 1)
  await asked
  expect(readdirSync(root, { recursive: true })).toEqual(["one", "one/a"])
  rmSync(root, { recursive: true })
})

test("in the home folder, writing asks only for programs and their settings, and each time", async () => {
  const gateway = await start()
  mkdirSync(join(gateway.home, "dotfiles"))
  symlinkSync(join(gateway.home, "dotfiles", "profile"), join(gateway.home, ".profile"))
  const settings = [
    ".bashrc",
    ".config/autostart/x.desktop",
    "~/.ssh/authorized_keys",
    "dotfiles/profile",
    "bin/git",
  ]
  const free = ["notes.md", "dotfiles/notes.md", "project/.env"]
  gateway.setTurns([[...settings, ...free].map(write)])
  const questions = await questionsIn(gateway.home, gateway)
  expect(questions.map(({ toolCall }) => toolCall.input.path)).toEqual(settings)
  expect(questions.map(({ options }) => options.length)).toEqual([2, 2, 2, 2, 2])
  for (const path of free) expect(readFileSync(join(gateway.home, path), "utf8")).toBe("x")
})

test("writing files that instruct the agent needs permission, unless nobody can be asked", async () => {
  const gateway = await start()
  const workspace = gateway.path("workspace")
  const task = { name: "News", schedule: { kind: "cron", expr: "0 5 1 1 *" } }
  const { id } = await gateway.call("cron.add", { ...task, payload: { kind: "agentTurn", message: "Go" } })
  const instructionFiles = ["IDENTITY.md", "skills/a/SKILL.md", ".agents/skills/a/SKILL.md", `task-${id}.md`]
  const free = ["notes.md", "project/AGENTS.md", "project/skills/a/SKILL.md"]
  gateway.setTurns([[...instructionFiles, ...free].map(write), instructionFiles.map(write)])
  const questions = await questionsIn(workspace, gateway)
  expect(questions.map(({ toolCall }) => toolCall.title)).toEqual(
    instructionFiles.map(
      path => `write: ${join(workspace, path)}\n(This changes what the agent does from now on.)`,
    ),
  )
  for (const path of free) expect(existsSync(join(workspace, path))).toBe(true)
  // Where nobody could answer, the files are written without asking: a task needs its notes.
  gateway.setTurns([[write(`task-${id}.md`)], instructionFiles.map(write)])
  await gateway.call("cron.run", { id })
  await gateway.until(() => existsSync(join(workspace, `task-${id}.md`)), "the notes")
  await send(gateway, "Go")
  for (const path of instructionFiles) expect(existsSync(join(workspace, path))).toBe(true)
})

test("a question shows the real path, even if its name has another Unicode normalisation", async () => {
  const write = { tool: { name: "write", input: { path: "Pl\u00e4ne/a.txt", content: "x" } } }
  const gateway = await start({ turns: [[write]] })
  const elsewhere = gateway.path("elsewhere")
  mkdirSync(elsewhere)
  symlinkSync(elsewhere, join(gateway.home, "Pla\u0308ne"))
  const asked = prompt(gateway, "Go")
  await answerNext(gateway, "reject")
  await asked
  const question = gateway.events.find(one => one.event === "acp.question")
  expect(question?.payload.toolCall.title).toContain(join(elsewhere, "a.txt"))
  expect(existsSync(join(elsewhere, "a.txt"))).toBe(false)
})
