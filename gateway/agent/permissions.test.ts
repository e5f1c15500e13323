import { existsSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { chat, prompt, results, send, start } from "../testing/chat.ts"
import type { TestGateway } from "../testing/gateway.ts"

const run = (command: string) => ({ tool: { name: "exec", input: { command } } })
const updates = (gateway: TestGateway) =>
  gateway.events.filter(one => one.event === "acp.update").map(one => one.payload.update)

async function answerNext(gateway: TestGateway, optionId: string, before = 0) {
  const question = await gateway.until(
    () => gateway.events.filter(one => one.event === "acp.question")[before],
  )
  await gateway.call("acp.answer", { questionId: question.payload.questionId, optionId })
}

test("a rejected command does not run; one allowed for the chat is asked for once", async () => {
  const gateway = await start({ turns: [[run("touch one")], [run("touch two"), run("touch three")]] })
  const first = prompt(gateway, "Go")
  await answerNext(gateway, "reject")
  await first
  expect(existsSync(join(gateway.home, "one"))).toBe(false)
  expect(results(gateway)[0]).toMatchObject({ isError: true, details: { status: "failed" } })

  const second = prompt(gateway, "Go on")
  await answerNext(gateway, "always", 1)
  await second
  expect(existsSync(join(gateway.home, "three"))).toBe(true)
  expect(updates(gateway).at(-1)).toMatchObject({ status: "completed", title: "exec: touch three" })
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
