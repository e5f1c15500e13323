import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { chat, prompt, results, send, start } from "../testing/chat.ts"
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

test("a rejected command does not run; one allowed for the chat runs again, and no other", async () => {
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

test("writing below .git is asked about each time, and refused where nobody can be asked", async () => {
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

test("write replaces nothing that somebody else has saved since the agent read it", async () => {
  const write = (content: string) => ({ tool: { name: "write", input: { path: "a.txt", content } } })
  const read = { tool: { name: "read", input: { path: "a.txt" } } }
  const gateway = await start({
    turns: [[read, write("one"), write("two")], [write("three")], [read, write("four")]],
  })
  const file = join(gateway.home, "a.txt")
  writeFileSync(file, "before")
  await prompt(gateway, "Go")
  expect(readFileSync(file, "utf8")).toBe("two")
  // For the page, which shows what has changed.
  expect(results(gateway).map(({ details }) => details.before)).toEqual([undefined, "before", "one"])
  writeFileSync(file, "the user's")
  await prompt(gateway, "Go")
  expect(results(gateway).at(-1).content[0].text).toBe(
    `${file} has changed since you read it: read it again.`,
  )
  expect(readFileSync(file, "utf8")).toBe("the user's")
  await prompt(gateway, "Go")
  expect(readFileSync(file, "utf8")).toBe("four")
})

test("an open question is asked again when the application comes back", async () => {
  const gateway = await start({ turns: [[run("touch one")]] })
  const answer = prompt(gateway, "Go", "asked")
  await gateway.event("acp.question")
  const recover = { sessionKey: chat, runId: "asked", reason: "finalization_stalled" }
  expect(await gateway.call("chat.recover", recover)).toEqual({ accepted: true, state: "recovering" })
  await answerNext(gateway, "allow", 1)
  expect(await answer).toEqual({ stopReason: "end_turn" })
  expect(existsSync(join(gateway.home, "one"))).toBe(true)
})

test("outside the folder a file is written only with the user's word, and never where nobody is asked", async () => {
  const steps = [{ tool: { name: "write", input: { path: "~/../gateway-outside.txt", content: "x" } } }]
  const gateway = await start({ turns: [steps] })
  const asked = prompt(gateway, "Go")
  await answerNext(gateway, "reject")
  await asked
  await send(gateway, "Go")
  expect(existsSync(join(gateway.home, "..", "gateway-outside.txt"))).toBe(false)
  expect(results(gateway)[1].content[0].text).toContain("Not allowed")
})

test.each([
  [{ security: "full", ask: "off" }, true],
  [{ security: "full", ask: "always" }, false],
  [undefined, false],
])("where nobody is asked, commands follow the settings: %o", async (exec, runs) => {
  const gateway = await start({ config: { tools: { exec } }, turns: [[run("touch ran")]] })
  await send(gateway, "Go")
  expect(existsSync(gateway.path("workspace", "ran"))).toBe(runs)
})
