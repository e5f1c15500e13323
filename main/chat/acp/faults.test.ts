/*
 * Checks that a chat survives the loss of its agent or gateway: replies arrive whole, questions
 * are asked again, and stopping works at awkward moments. `startChat` provides one gateway, chat
 * and page for all tests. The control file scripts the replies and can replace or hold gateway
 * methods; a held step waits until `letGo` is called with its name, which lets a test place a kill
 * exactly. The scenarios in `faults`, together with those generated from `refusals`, run one after
 * another through the loop at the end, which loads a new session for each.
 */
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { afterAll, expect, it, vi } from "vitest"
import { snapshotAcpTrace } from "../trace-ring.ts"
import { startChat } from "./testing/faults-chat.ts"
import {
  allLines,
  heldReply,
  lineCount,
  lines,
  replyWithQuestion,
  shortReply,
  updatesOfAllKinds,
} from "./testing/faults-turns.ts"

const started = await startChat()
const { home, folder, controlFile, writeControl, untilHeld, letGo, letAllGo, page, gateway, chat } = started
afterAll(started.end)

/** The agent processes that this test has started. */
function agentPids(): number[] {
  // Needs Linux, since the processes are found through `/proc`.
  return readdirSync("/proc").flatMap(entry => {
    const read = (file: string) => readFileSync(`/proc/${entry}/${file}`, "utf8")
    try {
      const isAgent = read("cmdline").includes("brantlix.mjs\0acp\0")
      // The name in `stat` is in parentheses and may contain spaces, so the fields are counted
      // from behind it: first the state, then the parent. Only children of this test process are
      // taken.
      return isAgent && read("stat").split(") ")[1]?.split(" ")[1] === String(process.pid)
        ? [Number(entry)]
        : []
    } catch {
      // Not a process, or one that has just ended.
      return []
    }
  })
}

function killAgent() {
  for (const pid of agentPids()) process.kill(pid, "SIGKILL")
}

/** Kills the agent, and waits until the application has noticed. */
async function loseAgent() {
  // Remembers the newest trace entry before the kill, so that an earlier drop isn't mistaken for
  // this one. If the latest `seq` is 57, only a drop from 58 on counts. Without the wait, a test
  // could go on while the application still regards the dead connection as usable.
  const { seq: latest = 0 } = snapshotAcpTrace().entries.at(-1) ?? {}
  killAgent()
  await until(() =>
    snapshotAcpTrace().entries.some(({ seq, event }) => seq > latest && event === "connection/dropped"),
  )
}

/**
 * The check may be asynchronous, as `isIdle` is: `expect.poll` awaits its result.
 */
const until = (check: () => unknown) => expect.poll(check, { interval: 5 }).toBeTruthy()
const untilLine = (count: number) => until(() => page.reply.includes(`Line ${count}\n`))
const isSettled = () => ["terminal", "blocked"].includes(page.recovery?.state ?? "")

async function expectNextReply() {
  // Replaces the script of the test, which could otherwise hold or stall this reply as well.
  writeControl({ turns: [shortReply] })
  expect(await page.ask("And now?")).toMatchObject({ success: true })
  expect(page.reply).toMatch(/Short answer\.$/)
}

/** Expects each line once and in order, and that the chat can continue. */
async function expectWholeReply() {
  await until(isSettled)
  await untilLine(lineCount)
  expect(page.reply).toBe(allLines)
  await expectNextReply()
}

/**
 * Asks the gateway and not the page, because a run can be over there while the page still lacks a
 * part of its reply.
 */
async function isIdle() {
  return ((await gateway.rpc("health", {})) as { activeRuns: number }).activeRuns === 0
}

const faults: Record<string, () => Promise<void>> = {
  async "a chat whose idle agent was killed can continue after one load"() {
    writeControl({ turns: [shortReply] })
    await loseAgent()
    // The replacement of the killed agent doesn't know the session, so a prompt fails until the
    // chat is loaded again.
    expect(await page.prompt("Hello?")).toEqual({ success: false, error: "ACP session is not loaded" })
    await page.load(page.sessionKey)
    expect(await page.prompt("Hello?")).toMatchObject({ success: true })
    expect(page.reply).toBe("Short answer.")
    // The dead agent was replaced once, and no second one was started beside it.
    expect(agentPids()).toHaveLength(1)
  },

  async "a reply arrives whole if the agent is killed in the middle of it"() {
    const response = page.prompt("Go")
    await untilLine(20)
    await loseAgent()
    // The prompt's call doesn't wait for the recovery. It returns at once with `recovering`, and
    // the rest of the reply arrives as updates.
    expect(await response).toMatchObject({
      success: true,
      recovering: true,
      recovery: { state: "recovering" },
    })
    await letGo("last lines")
    await expectWholeReply()
  },

  async "a reply arrives whole if the agent is killed twice during it"() {
    void page.prompt("Go")
    await untilLine(10)
    await loseAgent()
    await untilLine(40)
    await loseAgent()
    await letGo("last lines")
    await expectWholeReply()
  },

  async "a reply arrives whole if it ends before the killed agent is replaced"() {
    // Holding `acp.load` keeps the new agent from joining the run before the run has ended.
    writeControl({ turns: [heldReply], methods: { "acp.load": { hold: "load" } } })
    void page.prompt("Go")
    await untilLine(20)
    await loseAgent()
    await untilHeld("load")
    await letGo("last lines")
    await until(isIdle)
    // Has to come before `letGo`, or later loads would be held too.
    writeControl({})
    await letGo("load")
    await expectWholeReply()
  },

  async "a reply arrives whole if the agent is killed repeatedly until its end"() {
    void page.prompt("Go")
    await untilLine(20)
    await letGo("last lines")
    // The check itself kills, so whatever agent exists is killed at each poll until the run is
    // over. `loseAgent` wouldn't fit here: if no agent is running at that moment, it would wait
    // for a drop that doesn't come.
    await until(async () => {
      killAgent()
      return isIdle()
    })
    killAgent()
    await untilLine(lineCount)
    expect(page.reply).toBe(allLines)
    await expectNextReply()
  },

  async "a reply arrives whole if the agent is killed and another chat is opened meanwhile"() {
    const { sessionKey } = page
    const response = page.prompt("Go")
    await untilLine(20)
    await loseAgent()
    await response
    expect(await page.load(`${sessionKey}-other`)).toMatchObject({ success: true })
    // The last lines are still held, so the run is active and the load has to join it instead of
    // showing a finished chat.
    expect(await page.load(sessionKey)).toMatchObject({ resumedActivePrompt: true })
    await letGo("last lines")
    await expectWholeReply()
  },

  async "an open question is repeated after the agent was killed, and its answer takes effect"() {
    writeControl({ turns: [replyWithQuestion] })
    void page.prompt("Go")
    await until(() => page.questions.length === 1)
    killAgent()
    await until(() => page.questions.length === 2)
    // Answers the repeated question, since the process that asked the first one is gone.
    const { sessionKey, requestId, request } = page.questions[1]!
    expect(request.options.map(option => option.optionId)).toContain("allow")
    const outcome = { outcome: "selected", optionId: "allow" } as const
    expect(chat.runtime.respondPermission({ sessionKey, requestId, outcome })).toMatchObject({
      success: true,
    })
    await until(isSettled)
    await until(() => page.reply === "May I? Thanks.")
    // The reply alone proves nothing, as it reads the same when the question is cancelled. Only
    // the file shows that the permission took effect.
    expect(readFileSync(join(folder, "ran"), "utf8")).toBe("done\n")
  },

  async "a load during which the agent is killed is retried once"() {
    const methods = { "acp.load": { hold: "load" } }
    writeControl({ methods })
    const { sessionKey } = page
    const killed = page.load(`${sessionKey}-other`)
    await untilHeld("load")
    // Only the first attempt is to be held, so the hold is removed while that attempt is waiting.
    // The kill then fails it, and the retry runs through.
    writeControl({})
    await loseAgent()
    await letGo("load")
    expect(await killed).toMatchObject({ success: true })

    const { generation } = page
    writeControl({ methods })
    const failed = page.load(sessionKey)
    // The first round kills the original attempt, the second its only retry. After that the error
    // reaches the caller.
    for (let kills = 0; kills < 2; kills++) {
      await untilHeld("load")
      await loseAgent()
      await letGo("load")
    }
    expect(await failed).toEqual({ success: false, error: expect.stringMatching(/\w/) })
    // A failed load leaves the chat that was shown before untouched, including its generation.
    expect(chat.runtime.getSessionGeneration(`${sessionKey}-other`)).toBe(generation)
    writeControl({ turns: [shortReply] })
    expect(await page.load(sessionKey)).toMatchObject({ success: true })
  },

  async "stopping a reply ends its recovery from a killed agent"() {
    const response = page.prompt("Go")
    await untilLine(10)
    await loseAgent()
    await response
    await chat.runtime.cancelSession(page)
    expect(page.recovery).toMatchObject({ state: "terminal", reason: "cancelled" })
    // The reply is still held, so the gateway only becomes idle because cancelling the recovery
    // also aborts the run.
    await until(isIdle)
    await expectNextReply()
  },

  async "a prompt can be stopped before the agent has received it"() {
    // The reply doesn't end automatically, and aborting the run through the gateway has no effect.
    writeControl({ turns: [heldReply], methods: { "chat.abort": { response: {} } } })
    const response = page.prompt("Go")
    // Called without waiting for anything after the prompt, so the stop overtakes the sending.
    void chat.runtime.cancelSession(page)
    expect(await response).toMatchObject({ success: true })
    await expectNextReply()
  },

  async "a reply can be stopped while the agent's process hangs"() {
    writeControl({ turns: [[...lines(5), { stall: true }]] })
    const response = page.prompt("Go")
    await untilLine(5)
    // A process stopped by `SIGSTOP` keeps its connection open but handles nothing, so the cancel
    // notification has no effect. After 2 s the run is aborted through the gateway, and after
    // another 2 s without a response the process is killed, so this test takes at least 4 s.
    for (const pid of agentPids()) process.kill(pid, "SIGSTOP")
    await chat.runtime.cancelSession(page)
    expect(await response).toMatchObject({ success: true })
    await until(isIdle)
    await expectNextReply()
  },

  async "loading a chat with another workspace fails during a prompt, and cancels its question"() {
    writeControl({ turns: [replyWithQuestion] })
    const response = page.prompt("Go")
    await until(() => page.questions.length === 1)
    const { sessionKey } = page
    const error = "Cannot change workspace while an ACP prompt is active"
    const load = page.chat.loadAcpSession({ sessionKey, workspaceRoot: home, cwd: home })
    expect(await load).toEqual({ success: false, error })
    // Would never resolve if the question stayed open, since nobody answers it here.
    await response
    expect(page.reply).toBe("May I? Thanks.")
  },

  async "a reply continues after the gateway was killed in the middle of it"() {
    writeControl({ turns: [[...lines(20), { stall: true }]] })
    void page.prompt("Go")
    await untilLine(20)
    // Written before the kill, because the gateway may be back at any time after it, and the
    // continued run should say only this.
    writeControl({ turns: [[{ text: "The rest." }]] })
    process.kill(gateway.getStatus().pid!, "SIGKILL")
    await until(isSettled)
    await until(() => page.reply.endsWith("The rest."))
    // Checks that the text from before the kill is kept and that the new run is appended to it. It
    // doesn't count the lines.
    expect(page.reply).toMatch(/^Line 1\n(Line \d+\n)+The rest\.$/)
    await expectNextReply()
  },

  async "a reply continues after the gateway was stopped in the middle of it and started later"() {
    const response = page.prompt("Go")
    await untilLine(20)
    writeControl({ turns: [[{ text: "The rest." }]] })
    await gateway.stop()
    // However long this takes, no recovery attempt is used up while the gateway is stopped.
    expect(await response).toMatchObject({ recovering: true })
    expect(chat.recovery.getRecovery(page.sessionKey)).toMatchObject({ state: "recovering", attempt: 0 })
    await gateway.start()
    await until(isSettled)
    await until(() => page.reply.endsWith("The rest."))
    await expectNextReply()
  },

  async "a prompt with a file that waits for the gateway is sent even if the user leaves its chat"() {
    writeControl({ turns: [shortReply] })
    // Not awaited, so that the prompt below is sent while the gateway is still starting.
    await gateway.stop()
    const start = gateway.start()
    chat.stagedAttachments.register("s1", controlFile)
    const file = { stagingId: "s1", filePath: controlFile, fileName: "a.json", mimeType: "text/json" }
    // The spy still calls the real method. Its first call shows that the prompt has reached its
    // wait for the gateway.
    const asked = vi.spyOn(gateway, "isConnected")
    const response = page.prompt("Hello?", [file])
    // The prompt's files have been read by the time it waits for the gateway.
    await until(() => asked.mock.calls.length)
    chat.sessionAccess.restore(null)
    expect(await response).toMatchObject({ success: true })
    expect(page.reply).toBe("Short answer.")
    await start
  },

  async "a prompt can be stopped while it waits for the gateway"() {
    await gateway.stop()
    const response = page.prompt("Hello?")
    await chat.runtime.cancelSession(page)
    // The message is the one with which `cancelSession` aborts the prompt's `stop` signal. The
    // prompt was never sent, so this is a failure, unlike stopping a prompt when the gateway is
    // ready.
    expect(await response).toEqual({ success: false, error: "The prompt was stopped before it was sent" })
    await gateway.start()
    await expectNextReply()
  },

  async "a model's timeout doesn't count as a lost connection"() {
    const message = "Model provider request timed out"
    writeControl({ turns: [[{ error: { message, code: "upstream_timeout" } }]] })
    expect(await page.prompt("Go")).toEqual({ success: false, error: message, errorCode: "upstream_timeout" })
    // Looks through the whole history, since a recovery that was started and given up wouldn't
    // show in the latest state.
    expect(page.recoveries.filter(one => one.state === "recovering")).toEqual([])
    await expectNextReply()
  },

  async "a reply that was truncated at its maximum length continues in a new run"() {
    writeControl({ turns: [[{ text: "First half, " }, { hold: "cut" }, { stop: "length" }]] })
    const response = page.prompt("Go")
    await until(() => page.reply)
    // The new run needs its own text before the first is cut off. Holding `chat.recover` keeps the
    // recovery pending, so that the response can be checked before it settles.
    writeControl({ turns: [[{ text: "second half." }]], methods: { "chat.recover": { hold: "recover" } } })
    await letGo("cut")
    expect(await response).toMatchObject({ success: true, recovery: { reason: "length_truncated" } })
    await letGo("recover")
    await until(isSettled)
    await until(() => page.reply === "First half, second half.")
    expect(page.recovery).toMatchObject({ state: "terminal" })
    await expectNextReply()
  },

  async "a reply that was truncated while a tool is running isn't continued"() {
    // The tool has a start but no end, so it still counts as running when the reply is cut off.
    const data = { phase: "start", toolCallId: "t1", name: "exec" }
    writeControl({ turns: [[{ text: "Half" }, { agent: { stream: "tool", data } }, { stop: "length" }]] })
    await page.prompt("Go")
    await until(isSettled)
    expect(page.recovery).toMatchObject({ state: "blocked", reason: "length_recovery_unsafe" })
    await expectNextReply()
  },

  async "every kind of update arrives with all its fields"() {
    writeControl({ turns: [updatesOfAllKinds.map(update => ({ update }))] })
    await page.prompt("Go")
    // Compares only the last updates, as others may have arrived before them.
    expect(page.updates.slice(-updatesOfAllKinds.length)).toEqual(updatesOfAllKinds)
  },

  async "an image of 30 MB arrives complete"() {
    // 40,000,000 base64 characters stand for 30,000,000 bytes, since four characters encode three
    // bytes.
    const content = { type: "image", mimeType: "image/png", data: "A".repeat(40_000_000) }
    writeControl({
      turns: [[{ update: { sessionUpdate: "agent_message_chunk", messageId: "m1", content } }]],
    })
    expect(await page.prompt("Go")).toMatchObject({ success: true })
    // Compares to a boolean, so that a failure doesn't print 40 million characters.
    expect((page.updates.at(-1)!.content as typeof content).data === content.data).toBe(true)
  },

  async "a reloaded page gets the running reply and its open question"() {
    writeControl({ turns: [replyWithQuestion] })
    const response = page.prompt("Go")
    await until(() => page.questions.length === 1)
    const load = { sessionKey: page.sessionKey, workspaceRoot: folder, cwd: folder, replay: true }
    const replay = await page.chat.loadAcpSession(load)
    expect(replay).toMatchObject({ resumedActivePrompt: true, generation: page.generation })
    expect(JSON.stringify(replay)).toMatch(/"Go".*"May I\? "/)
    await until(() => page.questions.length === 2)
    // The request ID is the same too, unlike a new question from a replaced agent, so the reloaded
    // page can answer the original request.
    expect(page.questions[1]).toEqual(page.questions[0])
    // The unanswered question would otherwise keep the run open into the next test.
    await chat.runtime.cancelSession(page)
    await response
  },
}

/**
 * What the gateway responds, then the state and the reason that the page should see. The last
 * response has no state and tests the fallback.
 */
const refusals = [
  [{ accepted: false, state: "unsafe" }, "blocked", "recovery_unsafe"],
  [{ accepted: false, state: "not_found" }, "blocked", "recovery_not_found"],
  [{ accepted: false, state: "already_terminal" }, "terminal", "already_terminal"],
  [{ accepted: false }, "blocked", "recovery_rejected"],
] as const

for (const [response, state, reason] of refusals) {
  // The reason is part of the name, which keeps the names, and thus the session keys, distinct.
  faults[`a recovery that the gateway refuses ends with the reason ${reason}`] = async () => {
    writeControl({
      turns: [[...lines(10), { stall: true }]],
      methods: { "chat.recover": { response } },
    })
    void page.prompt("Go")
    await untilLine(10)
    killAgent()
    await until(isSettled)
    expect(page.recovery).toMatchObject({ state, reason })
    writeControl({})
    // A refused recovery leaves the stalled run active at the gateway, so it is aborted here
    // before the next prompt.
    await gateway.rpc("chat.abort", { sessionKey: page.sessionKey })
    await expectNextReply()
  }
}

it.each(Object.entries(faults))("%s", async (name, happen) => {
  // Empties the arrays in place, so that the page keeps using the same ones.
  page.recoveries.length = 0
  page.questions.length = 0
  page.updates.length = 0
  // Releases what an earlier test may have left held, for example after it failed halfway.
  letAllGo()
  writeControl({ turns: [heldReply] })
  // Runs of other characters become one hyphen, so `a reply arrives` becomes
  // `agent:main:a-reply-arrives`.
  const sessionKey = `agent:main:${name.replaceAll(/\W+/g, "-")}`
  expect(await page.load(sessionKey, true)).toMatchObject({ success: true })
  await happen()
})
