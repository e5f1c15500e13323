import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { expect, test } from "vitest"
import { chat, chatEvents, ended, lastText, messages, send, start } from "../testing/chat.ts"
import type { TestGateway } from "../testing/gateway.ts"
import type { Sent } from "../testing/socket.ts"

const sleeping = (file: string) => ({
  tool: { name: "exec", input: { command: `echo $$ > ${file}; sleep 300` } },
})
/** One that has ended counts as such before anybody has collected it. */
const isAlive = (pid: number) => {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, "utf8"))
  } catch {
    return false
  }
}
const exec = { tools: { exec: { security: "full", ask: "off" } } }

test("stopping ends the command and keeps the text", async () => {
  const gateway = await start({ config: exec, turns: [[{ text: "I wait" }, sleeping("pid")]] })
  const id = "stopped"
  await gateway.call("chat.send", { sessionKey: chat, message: "Go", idempotencyKey: id })
  const file = gateway.path("workspace", "pid")
  const pid = Number(await gateway.until(() => existsSync(file) && readFileSync(file, "utf8").trim()))
  await gateway.call("chat.abort", { sessionKey: chat, runId: id })
  await ended(gateway, id)
  expect(isAlive(pid)).toBe(false)
  expect(messages(gateway)[1].content[0].text).toBe("I wait")
  expect(chatEvents(gateway).at(-1).state).toBe("aborted")
  await expect(gateway.call("chat.abort", { sessionKey: chat, runId: id })).rejects.toThrow("No run")
})

test("with one place a second chat waits, and the same key never starts a second run", async () => {
  const config = { agents: { defaults: { maxConcurrent: 1 } } }
  const gateway = await start({
    config,
    turns: [[{ waitMs: 300 }, { text: "First" }], [{ text: "Second" }]],
  })
  const first = send(gateway, "One")
  const request = { sessionKey: "agent:main:session-2", message: "Two", idempotencyKey: "same" }
  await gateway.call("chat.send", request)
  await gateway.event(
    "chat.admission",
    told => told.runId === "same" && told.reason === "queued_behind_active_work",
  )
  await first
  await ended(gateway, "same")
  expect((await gateway.call("chat.send", request)).admission.state).toBe("completed")
})

test("a killed program loses no finished step, and says what can be gone on with", async () => {
  const read = { tool: { name: "search", input: { pattern: "x" } } }
  const gateway = await start({ config: exec, turns: [[{ text: "Step" }, read, sleeping("pid")]] })
  await gateway.call("chat.send", { sessionKey: chat, message: "Go", idempotencyKey: "cut" })
  const file = gateway.path("workspace", "pid")
  const pid = Number(await gateway.until(() => existsSync(file) && readFileSync(file, "utf8").trim()))
  await gateway.end("SIGKILL")
  await expect.poll(() => isAlive(pid), { timeout: 20_000 }).toBe(false)

  const again = await start({ home: gateway.home, turns: [[{ text: "Back again" }]] })
  expect(messages(again).map(one => one.role)).toEqual(["user", "assistant", "toolResult", "assistant"])
  const { admissions } = await again.call("chat.admissions", { sessionKey: chat })
  expect(admissions[0]).toMatchObject({ state: "failed", reason: "gateway_interrupted" })
  const unsafe = await again.call("chat.recover", {
    sessionKey: chat,
    runId: "cut",
    reason: "finalization_stalled",
  })
  expect(unsafe).toEqual({ accepted: false, state: "unsafe" })
  await send(again, "And now?")
  expect(lastText(again)).toBe("Back again")
})

test("neither a half reply nor a prompt that waits for it is lost with the program", async () => {
  const gateway = await start({ turns: [[{ text: "Half " }, { text: "a reply" }, { stall: true }]] })
  const request = { sessionKey: chat, message: "Second", idempotencyKey: "second" }
  gateway.call("chat.send", { ...request, message: "First", idempotencyKey: "first" })
  await gateway.event("agent", told => told.stream === "assistant")
  await gateway.call("chat.send", request)
  const shown = async (from: TestGateway) =>
    (await from.call("chat.history", { sessionKey: chat })).messages.map((one: Sent) => one.content[0].text)
  expect(await shown(gateway)).toEqual(["First", "Second"])
  const table = new DatabaseSync(gateway.path("state", "gateway.sqlite"))
  await gateway.until(() => table.prepare("SELECT * FROM drafts WHERE text = 'Half a reply'").get())
  table.close()
  await gateway.end("SIGKILL")

  const again = await start({ home: gateway.home, turns: [[{ text: "Here I am" }]] })
  expect(await shown(again)).toEqual(["First", "Half a reply", "Second"])
  await send(again, "Third")
  expect(await shown(again)).toEqual(["First", "Half a reply", "Second", "Third", "Here I am"])
})

test("a reply that reached the output limit is gone on with by a new run", async () => {
  const gateway = await start({
    turns: [[{ text: "Once upon" }, { stop: "length" }], [{ text: " a time" }]],
  })
  const id = await send(gateway, "Tell")
  await gateway.event("agent", told => told.runId === id && told.data.stopReason === "length")
  const recover = (runId: string) =>
    gateway.call("chat.recover", { sessionKey: chat, runId, reason: "length_truncated" })
  expect(await recover(id)).toEqual({ accepted: true, state: "recovering" })
  const next = await gateway.event("agent", told => told.resumedFromRunId === id)
  await ended(gateway, next.runId)
  expect(lastText(gateway)).toBe(" a time")
  expect((await recover("never")).state).toBe("not_found")
  expect((await recover(id)).state).toBe("already_terminal")
})

test("a chat that is deleted while it runs does not come back", async () => {
  const gateway = await start({ turns: [[{ text: "Begun" }, { waitMs: 60_000 }, { text: "Ghost" }]] })
  await gateway.call("chat.send", { sessionKey: chat, message: "Go", idempotencyKey: "gone" })
  await gateway.event("agent", told => told.stream === "assistant")
  writeFileSync(gateway.path("agents", "main", "sessions", "sessions.json"), "{}")
  await ended(gateway, "gone")
  expect((await gateway.call("sessions.list")).sessions).toEqual([])
})
