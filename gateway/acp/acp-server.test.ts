import { once } from "node:events"
import { existsSync, mkdirSync, realpathSync, symlinkSync, writeFileSync } from "node:fs"
import { createServer } from "node:net"
import { join } from "node:path"
import { expect, test } from "vitest"
import { startAcp } from "../testing/acp-client.ts"
import { chatKey, start } from "../testing/chat.ts"

test("loading a chat returns the same updates that were sent live", async () => {
  const turn = [
    { thought: "First.\n\nThen " },
    { thought: "second." },
    { text: "Let me " },
    { text: "look." },
    { plan: [{ content: "Look", status: "in_progress" }] },
    { tool: { name: "read", input: { path: "a.txt" } } },
    { tool: { name: "read", input: { path: "missing.txt" } } },
    { tool: { name: "write", input: { path: "a.txt", content: "new" } } },
    { text: "Done." },
  ]
  const gateway = await start({ turns: [turn] })
  writeFileSync(join(gateway.home, "a.txt"), "the text")
  const acp = await startAcp(gateway.home)
  await acp.create(chatKey, gateway.home)
  expect(await acp.prompt(chatKey, "Go", "m1")).toEqual({ stopReason: "end_turn" })
  const live = joined(acp.updates.splice(0))
  expect(live).toMatchObject([
    { sessionUpdate: "user_message_chunk", messageId: "m1", content: { text: "Go" } },
    { sessionUpdate: "agent_thought_chunk", content: { text: "First." } },
    { sessionUpdate: "agent_thought_chunk", content: { text: "Then second." } },
    { sessionUpdate: "agent_message_chunk", content: { text: "Let me look." } },
    { sessionUpdate: "plan", entries: [{ content: "Look" }] },
    { sessionUpdate: "tool_call", title: "read: a.txt", status: "in_progress" },
    { sessionUpdate: "tool_call_update", title: "read: a.txt", status: "completed" },
    { sessionUpdate: "tool_call", title: "read: missing.txt" },
    { sessionUpdate: "tool_call_update", status: "failed", content: [] },
    { sessionUpdate: "tool_call", title: "write: a.txt" },
    { sessionUpdate: "tool_call_update", rawOutput: { modified: 1, before: "the text" } },
    { sessionUpdate: "agent_message_chunk", content: { text: "Done." } },
  ])

  await acp.load(chatKey, gateway.home)
  expect(acp.updates).toEqual(live)

  const { sessions } = await gateway.call("sessions.list")
  expect(sessions).toMatchObject([
    { key: chatKey, derivedTitle: "Go", workspacePath: gateway.home, hasActiveRun: false },
  ])
  const { messages } = await gateway.call("chat.history", { sessionKey: chatKey })
  expect(messages[0]).toMatchObject({ id: "m1", content: [{ type: "text", text: "Go" }] })
  expect(gateway.transcript(chatKey)[0].message.content[0].text).toBe(
    `[Working directory: ${gateway.home}]\n\nGo`,
  )
})

test("each command asks for permission, and loading an unknown session doesn't create it", async () => {
  const command = { tool: { name: "exec", input: { command: "touch ran" } } }
  const gateway = await start({ turns: [[command, command, { text: "End." }]] })
  const questions: string[] = []
  const acp = await startAcp(gateway.home, ({ toolCall }) => {
    questions.push(String(toolCall.title))
    return questions.length === 1 ? "reject" : "allow"
  })
  await acp.create(chatKey, gateway.home)
  await acp.prompt(chatKey, "Run it", "m1")
  expect(questions).toEqual(["exec: touch ran", "exec: touch ran"])
  expect(existsSync(join(gateway.home, "ran"))).toBe(true)

  acp.updates.length = 0
  await acp.load("agent:main:cron:job", gateway.home)
  expect(acp.updates).toEqual([])
  expect((await gateway.call("sessions.list")).sessions).toHaveLength(1)
})

test("a question shows the real paths of files, and the working directory of a command", async () => {
  const patch = "*** Begin Patch\n*** Add File: ../new.txt\n+x\n*** End Patch"
  const calls = [
    { tool: { name: "write", input: { path: "link.txt", content: "x" } } },
    { tool: { name: "apply_patch", input: { input: patch } } },
    { tool: { name: "exec", input: { command: "rm *", cwd: "~" } } },
  ]
  const gateway = await start({ turns: [calls] })
  const home = realpathSync(gateway.home)
  mkdirSync(join(home, "project"))
  symlinkSync(join(home, ".profile"), join(home, "project", "link.txt"))
  const questions: unknown[] = []
  const acp = await startAcp(home, ({ toolCall }) => {
    questions.push(toolCall.title)
    return "reject"
  })
  await acp.create(chatKey, join(home, "project"))
  await acp.prompt(chatKey, "Go", "m1")
  expect(questions).toEqual([`write: ${home}/.profile`, `apply_patch: ${home}/new.txt`, "exec: rm *\n(in ~)"])
})

test.each([
  [{ message: "Internal error: ECONNRESET" }, /^(?!.*(internal error|econnreset)).+/i, undefined],
  [
    { message: "Model provider request timed out", code: "upstream_timeout" },
    /^Model provider request timed out$/,
    { code: "upstream_timeout" },
  ],
])("a prompt that fails with %j rejects with a readable message", async (error, message, data) => {
  const gateway = await start({ turns: [[{ error }]] })
  const acp = await startAcp(gateway.home)
  await acp.create(chatKey, gateway.home)
  const failure = await acp.prompt(chatKey, "Go", "m1").then(
    () => undefined,
    reason => reason,
  )
  expect(failure.message).toMatch(message)
  expect(failure.data).toEqual(data)
  const end = await gateway.event("agent", ({ data }) => data.phase === "error")
  expect(end.data).not.toHaveProperty("error")
})

test("a client that loads a chat during a run receives the whole turn", async () => {
  const turn = [
    { thought: "A.\n\nB" },
    { waitMs: 700 },
    { thought: "C." },
    { text: "One " },
    { waitMs: 700 },
    { text: "two." },
  ]
  const gateway = await start({ turns: [turn] })
  const first = await startAcp(gateway.home)
  await first.create(chatKey, gateway.home)
  first.prompt(chatKey, "Go", "m1").catch(() => {})
  const shown = [
    { sessionUpdate: "user_message_chunk" },
    { sessionUpdate: "agent_thought_chunk", content: { text: "A." } },
    { sessionUpdate: "agent_thought_chunk", content: { text: "BC." } },
    { sessionUpdate: "agent_message_chunk", content: { text: "One two." } },
  ]
  const late: Awaited<ReturnType<typeof startAcp>>[] = []
  for (const stream of ["thinking", "assistant"]) {
    await gateway.event("agent", event => event.stream === stream)
    const acp = await startAcp(gateway.home)
    await acp.load(chatKey, gateway.home)
    late.push(acp)
  }
  await gateway.event("agent", ({ data }) => data.phase === "completed")
  for (const acp of [first, ...late]) {
    await expect.poll(() => joined(acp.updates), { timeout: 20_000 }).toMatchObject(shown)
  }
})

test("reloading a chat during a run duplicates no text", async () => {
  const count = 100
  const gateway = await start({ turns: [[{ repeat: count, steps: [{ text: "{n} " }, { waitMs: 5 }] }]] })
  const acp = await startAcp(gateway.home)
  await acp.create(chatKey, gateway.home)
  const end = acp.prompt(chatKey, "Go", "m1")
  await gateway.event("agent", ({ stream }) => stream === "assistant")
  acp.updates.length = 0
  await acp.load(chatKey, gateway.home)
  await end
  const text = Array.from({ length: count }, (_, index) => `${index + 1} `).join("")
  expect(joined(acp.updates).at(-1)).toMatchObject({ content: { text } })
})

test("the open question of a killed ACP child is repeated by the next one", async () => {
  const command = { tool: { name: "exec", input: { command: "touch ran" } } }
  const gateway = await start({ turns: [[command], [{ text: "Second." }]] })
  const first = await startAcp(gateway.home, () => new Promise(() => {}))
  await first.create(chatKey, gateway.home)
  first.prompt(chatKey, "Run it", "m1").catch(() => {})
  await gateway.event("agent", ({ stream }) => stream === "approval")
  first.child.kill("SIGKILL")

  const second = await startAcp(gateway.home, () => "allow")
  await second.load(chatKey, gateway.home)
  expect(await second.prompt(chatKey, "And now?", "m2")).toEqual({ stopReason: "end_turn" })
  expect(existsSync(join(gateway.home, "ran"))).toBe(true)
  expect(second.updates.at(-1)).toMatchObject({ content: { text: "Second." } })
})

test("an ACP child continues its chat with a restarted gateway", async () => {
  const first = await start({ turns: [[{ stall: true }]] })
  const acp = await startAcp(first.home)
  await acp.create(chatKey, first.home)
  const open = acp.prompt(chatKey, "Wait", "m1")
  await first.event("agent", ({ data }) => data.phase === "start")
  await Promise.all([
    expect(open).rejects.toThrow("transport disconnected: the gateway stopped"),
    first.end(),
  ])

  const second = await start({ home: first.home, turns: [[{ text: "Back." }]] })
  second.control({ starting: 1 })
  expect(await acp.prompt(chatKey, "Again", "m2")).toEqual({ stopReason: "end_turn" })
  acp.updates.length = 0
  await acp.prompt(chatKey, "And again", "m3")
  expect(acp.updates).toMatchObject([{ content: { text: "And again" } }, { content: { text: "Back." } }])
  expect((await second.call("sessions.list")).sessions).toHaveLength(1)

  acp.child.disconnect()
  await second.until(() => acp.child.exitCode !== null, "the end of the child")
})

test("an ACP child doesn't connect to another program on a killed gateway's port", async () => {
  const gateway = await start()
  const acp = await startAcp(gateway.home)
  await gateway.end("SIGKILL")
  let visits = 0
  const stranger = createServer(socket => {
    visits++
    socket.destroy()
  })
  await once(stranger.listen(gateway.port, "127.0.0.1"), "listening")
  await expect(acp.create(chatKey, gateway.home)).rejects.toThrow("the gateway stopped")
  stranger.close()
  expect(visits).toBe(0)
})

/** Joins consecutive chunks of one message, as the page does. */
function joined(updates: Awaited<ReturnType<typeof startAcp>>["updates"]) {
  const all: typeof updates = []
  for (const update of updates) {
    const last = all.at(-1)
    if (
      update.sessionUpdate === "agent_message_chunk" &&
      last?.sessionUpdate === "agent_message_chunk" &&
      last.messageId === update.messageId &&
      last.content.type === "text" &&
      update.content.type === "text"
    ) {
      last.content.text += update.content.text
    } else all.push(structuredClone(update))
  }
  return all
}
