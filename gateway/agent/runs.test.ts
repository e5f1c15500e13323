import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import {
  chatEvents,
  chatKey,
  ended,
  lastText,
  messages,
  prompt,
  results,
  send,
  start,
} from "../testing/chat.ts"
import type { TestGateway } from "../testing/gateway.ts"
import type { Sent } from "../testing/socket.ts"

const sleeping = (file: string) => ({
  tool: { name: "exec", input: { command: `echo $$ > ${file}; sleep 300` } },
})
/** A process that has ended, but hasn't been reaped yet (a zombie), isn't alive. */
const isAlive = (pid: number) => {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, "utf8"))
  } catch {
    return false
  }
}
const exec = { tools: { exec: { security: "full", ask: "off" } } }

test("stopping a run kills its command and keeps the text", async () => {
  const gateway = await start({ config: exec, turns: [[{ text: "I wait" }, sleeping("pid")]] })
  const id = "stopped"
  await gateway.call("chat.send", { sessionKey: chatKey, message: "Go", idempotencyKey: id })
  const file = gateway.path("workspace", "pid")
  const pid = Number(await gateway.until(() => existsSync(file) && readFileSync(file, "utf8").trim()))
  await gateway.call("chat.abort", { sessionKey: chatKey, runId: id })
  await ended(gateway, id)
  expect(isAlive(pid)).toBe(false)
  expect(messages(gateway).map(one => one.content[0].text)).toEqual(["Go", "I wait", "Stopped by the user"])
  expect(chatEvents(gateway).at(-1).state).toBe("aborted")
  await expect(gateway.call("chat.abort", { sessionKey: chatKey, runId: id })).rejects.toThrow("No run")
})

test("a second chat waits for the only slot, and a repeated idempotency key starts no new run", async () => {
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
    payload => payload.runId === "same" && payload.reason === "queued_behind_active_work",
  )
  await first
  await ended(gateway, "same")
  expect((await gateway.call("chat.send", request)).admission.state).toBe("completed")
})

test("after a crash, finished steps are kept, and a run that was in a command isn't resumed", async () => {
  const read = { tool: { name: "search", input: { pattern: "x" } } }
  const gateway = await start({ config: exec, turns: [[{ text: "Step" }, read, sleeping("pid")]] })
  await gateway.call("chat.send", { sessionKey: chatKey, message: "Go", idempotencyKey: "cut" })
  const file = gateway.path("workspace", "pid")
  const pid = Number(await gateway.until(() => existsSync(file) && readFileSync(file, "utf8").trim()))
  await gateway.end("SIGKILL")
  await expect.poll(() => isAlive(pid), { timeout: 20_000 }).toBe(false)

  const again = await start({ home: gateway.home, turns: [[{ text: "Back again" }]] })
  expect(messages(again).map(one => one.role)).toEqual(["user", "assistant", "toolResult", "assistant"])
  const { admissions } = await again.call("chat.admissions", { sessionKey: chatKey })
  expect(admissions[0]).toMatchObject({ state: "failed", reason: "gateway_interrupted" })
  const unsafe = await again.call("chat.recover", {
    sessionKey: chatKey,
    runId: "cut",
    reason: "finalization_stalled",
  })
  expect(unsafe).toEqual({ accepted: false, state: "unsafe" })
  await send(again, "And now?")
  expect(lastText(again)).toBe("Back again")
})

test("a crash loses neither a partial reply nor the prompt queued behind it", async () => {
  const gateway = await start({ turns: [[{ text: "Half " }, { text: "a reply" }, { stall: true }]] })
  const request = { sessionKey: chatKey, message: "Second", idempotencyKey: "second" }
  gateway.call("chat.send", { ...request, message: "First", idempotencyKey: "first" })
  await gateway.event("agent", payload => payload.stream === "assistant")
  await gateway.call("chat.send", request)
  const shown = async (from: TestGateway) =>
    (await from.call("chat.history", { sessionKey: chatKey })).messages.map(
      (one: Sent) => one.content[0].text,
    )
  expect(await shown(gateway)).toEqual(["First", "Second"])
  await gateway.event("agent", payload => payload.data.delta?.endsWith("reply"))
  await gateway.end("SIGKILL")

  const again = await start({ home: gateway.home, turns: [[{ text: "Here I am" }]] })
  expect(await shown(again)).toEqual(["First", "Half a reply", "Second"])
  await send(again, "Third")
  expect(await shown(again)).toEqual(["First", "Half a reply", "Second", "Third", "Here I am"])
})

test("after a crash, the interrupted reply is finished before the queued prompt is answered", async () => {
  const gateway = await start({ turns: [[{ text: "Half " }, { stall: true }]] })
  const request = { sessionKey: chatKey, message: "Second", idempotencyKey: "second" }
  await gateway.call("chat.send", { ...request, message: "First", idempotencyKey: "first" })
  await gateway.event("agent", payload => payload.stream === "assistant")
  await gateway.call("chat.send", request)
  await gateway.end("SIGKILL")

  const again = await start({ home: gateway.home, turns: [[{ text: "a reply" }], [{ text: "Answer" }]] })
  for (const runId of ["first", "second"]) {
    const recover = { sessionKey: chatKey, runId, reason: "finalization_stalled" }
    expect((await again.call("chat.recover", recover)).state).toBe("recovering")
    const next = await again.event("agent", payload => payload.resumedFromRunId === runId)
    await ended(again, next.runId)
  }
  const placed = again.transcript(chatKey).filter(record => record.type === "message")
  const texts = placed.map(record => record.message.content[0].text)
  expect(texts).toEqual(["First", "Half ", "a reply", "Second", "Answer"])
})

test("text that was streamed while the disk was full is stored before the next prompt", async () => {
  const gateway = await start({ turns: [[{ text: "Shown" }, { waitMs: 500 }], [{ text: "Room" }]] })
  await gateway.call("chat.send", { sessionKey: chatKey, message: "One", idempotencyKey: "one" })
  await gateway.event("agent", payload => payload.stream === "assistant")
  const folder = gateway.path("agents", "main", "sessions")
  const { sessionFile } = Object.values<Sent>(JSON.parse(readFileSync(`${folder}/sessions.json`, "utf8")))[0]
  renameSync(`${folder}/${sessionFile}`, `${folder}/aside`)
  symlinkSync("/dev/full", `${folder}/${sessionFile}`)
  await ended(gateway, "one")
  await send(gateway, "Too early")
  renameSync(`${folder}/aside`, `${folder}/${sessionFile}`)
  await send(gateway, "Two")
  expect(messages(gateway).map(one => one.content[0].text)).toEqual(["One", "Shown", "Two", "Room"])
})

test("chat.recover continues a reply that reached the output limit in a new run", async () => {
  const gateway = await start({
    turns: [[{ text: "Once upon" }, { stop: "length" }], [{ text: " a time" }]],
  })
  const id = "cut"
  expect(await prompt(gateway, "Tell", id)).toEqual({ stopReason: "max_tokens" })
  await gateway.event("agent", payload => payload.runId === id && payload.data.stopReason === "length")
  const recover = (runId: string) =>
    gateway.call("chat.recover", { sessionKey: chatKey, runId, reason: "length_truncated" })
  expect(await recover(id)).toEqual({ accepted: true, state: "recovering" })
  const next = await gateway.event("agent", payload => payload.resumedFromRunId === id)
  await ended(gateway, next.runId)
  expect(lastText(gateway)).toBe(" a time")
  const shown = () => gateway.events.filter(one => one.event === "acp.update").at(-1)?.payload.update
  const rest = { content: { text: " a time" }, goesOn: true }
  expect(shown()).toMatchObject(rest)
  await gateway.call("acp.load", { sessionKey: chatKey, cwd: gateway.home })
  expect(shown()).toMatchObject(rest)
  expect((await recover("never")).state).toBe("not_found")
  // By now the reply is complete, and the application is notified of that.
  expect((await recover(id)).state).toBe("recovering")
  await gateway.event("agent", payload => payload.runId === id && payload.data.phase === "completed")
})

test("a resumed run is reported and can be stopped by the interrupted one's id, also while it is queued", async () => {
  const config = { agents: { defaults: { maxConcurrent: 1 } } }
  const gateway = await start({ config, turns: [[{ text: "Once" }, { stop: "length" }], [{ stall: true }]] })
  await prompt(gateway, "Tell", "cut")
  const other = { sessionKey: "agent:main:session-2", message: "Me first", idempotencyKey: "other" }
  await gateway.call("chat.send", other)
  await gateway.call("chat.recover", { sessionKey: chatKey, runId: "cut" })
  const next = await gateway.event("agent", payload => payload.resumedFromRunId === "cut")
  await gateway.call("chat.abort", { sessionKey: chatKey, runId: "cut" })
  await ended(gateway, next.runId)
})

test("chat.send continues a reply past the output limit in the same run, up to ten times", async () => {
  const piece = { repeat: 12, steps: [{ text: "{n} " }, { stop: "length" as const }] }
  const gateway = await start({
    turns: [[{ text: "Once upon" }, { stop: "length" }, { text: " a time" }], [piece]],
  })
  await send(gateway, "Tell")
  expect(messages(gateway).map(one => one.content[0].text)).toEqual(["Tell", "Once upon", " a time"])
  expect(chatEvents(gateway).filter(one => one.state === "final")).toHaveLength(1)

  await send(gateway, "Count")
  expect(messages(gateway).at(-2).content[0].text).toBe("11 ")
  expect(chatEvents(gateway).at(-1).errorMessage).toContain("output limit 11 times")
})

test("a chat that is deleted during a run isn't recreated", async () => {
  const gateway = await start({ turns: [[{ text: "Begun" }, { waitMs: 60_000 }, { text: "Ghost" }]] })
  await gateway.call("chat.send", { sessionKey: chatKey, message: "Go", idempotencyKey: "gone" })
  await gateway.event("agent", payload => payload.stream === "assistant")
  writeFileSync(gateway.path("agents", "main", "sessions", "sessions.json"), "{}")
  await ended(gateway, "gone")
  expect((await gateway.call("sessions.list")).sessions).toEqual([])
})

test("a prompt that is sent again runs again only if it failed", async () => {
  const refused = { error: { message: "No credit left" } }
  const turns = [[refused], [{ text: "Half " }, { waitMs: 300 }, { text: "and half" }], [{ text: "Never" }]]
  const gateway = await start({ turns })
  await expect(prompt(gateway, "Go", "again")).rejects.toThrow("No credit left")
  const first = prompt(gateway, "Go", "again")
  await gateway.event("agent", payload => payload.stream === "assistant")
  const end = { stopReason: "end_turn" }
  expect(await Promise.all([first, prompt(gateway, "Go", "again")])).toEqual([end, end])
  expect(await prompt(gateway, "Go", "again")).toEqual(end)
  expect(messages(gateway).map(one => [one.role, one.content.at(-1)?.text])).toEqual([
    ["user", "Go"],
    ["assistant", undefined],
    ["assistant", "Half and half"],
  ])
})

test("after a crash the open question is repeated, also if the resumed run crashes, too", async () => {
  const steps = [{ text: "I ask" }, { tool: { name: "exec", input: { command: "touch ran" } } }]
  let gateway = await start({ turns: [steps] })
  prompt(gateway, "Go", "asked").catch(() => {})
  const recover = () =>
    gateway.call("chat.recover", { sessionKey: chatKey, runId: "asked", reason: "finalization_stalled" })
  for (const _ of [1, 2]) {
    await gateway.event("acp.question")
    await gateway.end("SIGKILL")
    gateway = await start({ home: gateway.home, turns: [[{ text: "Done" }]] })
    await gateway.call("acp.load", { sessionKey: chatKey, cwd: gateway.home })
    expect(await recover()).toEqual({ accepted: true, state: "recovering" })
  }
  const { questionId, toolCall } = await gateway.event("acp.question")
  expect(toolCall.title).toBe("exec: touch ran")
  await gateway.call("acp.answer", { questionId, optionId: "allow" })
  await gateway.event("agent", payload => payload.data.phase === "completed")
  expect(existsSync(`${gateway.home}/ran`)).toBe(true)
  expect(lastText(gateway)).toBe("Done")
})

test("recovering a prompt that isn't in the transcript reports that, and it can be sent again", async () => {
  const gateway = await start({ turns: [[{ stall: true }]] })
  await gateway.call("chat.send", { sessionKey: chatKey, message: "Go", idempotencyKey: "lost" })
  await gateway.event("agent", payload => payload.runId === "lost")
  await gateway.end("SIGKILL")
  const { sessionFile } = Object.values<Sent>(
    JSON.parse(readFileSync(gateway.path("agents", "main", "sessions", "sessions.json"), "utf8")),
  )[0]
  writeFileSync(gateway.path("agents", "main", "sessions", sessionFile), "")

  const again = await start({ home: gateway.home, turns: [[{ text: "Here" }]] })
  const recover = { sessionKey: chatKey, runId: "lost", reason: "finalization_stalled" }
  expect((await again.call("chat.recover", recover)).state).toBe("not_found")
  await again.call("chat.send", { sessionKey: chatKey, message: "Go", idempotencyKey: "lost" })
  await ended(again, "lost")
  expect(messages(again).map(one => one.content[0].text)).toEqual(["Go", "Here"])
})

test("a run fails if its chat's folder is missing, and doesn't recreate the folder", async () => {
  const call = { tool: { name: "write", input: { path: "a.txt", content: "x" } } }
  const gateway = await start({ turns: [[{ waitMs: 500 }, call], [call]] })
  const folder = `${gateway.home}/project`
  mkdirSync(folder)
  await gateway.call("acp.create", { sessionKey: chatKey, cwd: folder })
  const go = (messageId: string) =>
    gateway.call("acp.prompt", { sessionKey: chatKey, messageId, prompt: [{ type: "text", text: "Go" }] })
  const running = go("one")
  await gateway.event("agent", payload => payload.data.phase === "start")
  rmSync(folder, { recursive: true })
  await running
  expect(results(gateway)[0].content[0].text).toContain(`The folder of this chat is gone: ${folder}`)
  await expect(go("two")).rejects.toThrow("The folder of this chat is gone")
  expect(existsSync(folder)).toBe(false)
})

test("an open question frees its run's slot", async () => {
  const ask = { tool: { name: "exec", input: { command: "sleep 0" } } }
  const gateway = await start({
    config: { agents: { defaults: { maxConcurrent: 1 } } },
    turns: [[ask], [{ text: "Second" }]],
  })
  prompt(gateway, "Go").catch(() => {})
  await gateway.event("acp.question")
  await send(gateway, "Me too", "agent:main:session-2")
})

test("prompts that are sent while a long chat is loading are stored once and in order", async () => {
  const gateway = await start({ turns: [[{ text: "Done" }]] })
  await prompt(gateway, "First", "one")
  await gateway.end()
  const sessions = gateway.path("agents", "main", "sessions")
  const { sessionFile } = JSON.parse(readFileSync(join(sessions, "sessions.json"), "utf8"))[chatKey]
  const long = { type: "begun", id: "x".repeat(3_000_000), timestamp: "" }
  appendFileSync(join(sessions, sessionFile), `${JSON.stringify(long)}\n`)

  const again = await start({ home: gateway.home, turns: [[{ text: "Done" }]] })
  await Promise.all([prompt(again, "First", "one"), prompt(again, "Second", "two")])
  await prompt(again, "Third", "three")
  const placed = again.transcript(chatKey).filter(({ type }) => type === "message")
  expect(placed.map(({ message }) => message.content[0].text)).toEqual([
    "First",
    "Done",
    "Second",
    "Done",
    "Third",
    "Done",
  ])
})
