/*
 * Drives a real gateway and chat through crashes and stops in the middle of a reply, and prints
 * what happened with timestamps. The scenarios assert little themselves: they end by checking that
 * the chat still answers a new prompt. The loop at the end resets the page's records, sets a long
 * reply in the control file and loads a session named after the scenario. Gateway, chat and page
 * are shared, so a scenario that leaves a run going disturbs the next one.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { afterAll, beforeAll, expect, it, vi } from "vitest"
import { app } from "#shell"
import type { TestControl } from "../../../gateway/config/test-control.ts"
import { assertPortFree } from "../../gateway/manager/faults-application.ts"
import { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { type ChatParts, createChatParts } from "../chat-parts.ts"
import { createChatHostService } from "../chat-service.ts"
import { snapshotAcpTrace } from "../trace-ring.ts"
import { Page } from "./faults-page.ts"
import { allLines, ask, kinds, lineCount, lines, short } from "./faults-turns.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-acp-faults-"))
const folder = join(home, "work")
const controlFile = join(home, "control.json")
let gateway: GatewayManager
let chat: ChatParts
const page = new Page(folder)

/**
 * Replaces the whole file, so a setting that is left out of `value` no longer applies.
 */
const control = (value: TestControl) => writeFileSync(controlFile, JSON.stringify(value))

/** The agent's processes of this test. */
function agentPids(): number[] {
  return readdirSync("/proc").flatMap(entry => {
    const read = (file: string) => readFileSync(`/proc/${entry}/${file}`, "utf8")
    try {
      // Arguments in `cmdline` are separated by NUL, so this matches `acp` as a whole argument.
      const isAgent = read("cmdline").includes("brantlix.mjs\0acp\0")
      // A `stat` such as `4711 (node) S 4200 …` gives `S 4200 …` after the split, whose second
      // word is the parent's process ID. Agents of other test processes are thereby left alone.
      return isAgent && read("stat").split(") ")[1]?.split(" ")[1] === String(process.pid)
        ? [Number(entry)]
        : []
    } catch {
      // Entries of `/proc` that aren't processes end up here, and so do processes that ended after
      // the listing.
      return []
    }
  })
}

function killAgent() {
  for (const pid of agentPids()) process.kill(pid, "SIGKILL")
}

const until = (check: () => unknown) => vi.waitUntil(check, { timeout: 25_000, interval: 5 })
const untilLine = (count: number) => until(() => page.reply.includes(`Line ${count}\n`))
const isSettled = () => ["terminal", "blocked"].includes(page.recoveries.at(-1)?.state ?? "")

async function expectNextAnswer() {
  control({ turns: [short] })
  expect(await page.ask("And now?")).toMatchObject({ success: true })
  expect(page.reply).toMatch(/Short answer\.$/)
}

/** Every line once and in order, and the chat goes on. */
async function expectWholeReply() {
  await until(isSettled)
  // The state can settle before the last text has arrived, hence the second wait. The exact
  // comparison then finds lines that are missing, repeated or out of order.
  await untilLine(lineCount)
  expect(page.reply).toBe(allLines)
  await expectNextAnswer()
}

async function isIdle() {
  return ((await gateway.rpc("health", {})) as { activeRuns: number }).activeRuns === 0
}

beforeAll(async () => {
  await assertPortFree()
  // The environment has to be set before the gateway is created and started, since a process gets
  // its environment when it is spawned.
  vi.stubEnv("HOME", home)
  vi.stubEnv("BRANTLIX_TEST_CONTROL", controlFile)
  app.setPath("userData", join(home, "data"))
  for (const level of ["debug", "info", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  mkdirSync(folder)
  control({})
  gateway = new GatewayManager()
  // Page and chat need each other, so the page's listener goes in first and `page.chat` is set
  // afterwards.
  chat = createChatParts(gateway, page.hear)
  page.chat = createChatHostService({ gatewayManager: gateway, chat })
  await gateway.start()
})

afterAll(async () => {
  await chat.runtime.close()
  await gateway.stop()
  rmSync(home, { recursive: true, force: true })
})

const load = (sessionKey: string) => page.load(sessionKey)
const t0 = Date.now()
const note = (...x: unknown[]) => process.stdout.write(`${Date.now() - t0} ${x.map(y => typeof y === "string" ? y : JSON.stringify(y)).join(" ")}\n`)
/**
 * The last three characters tell two chats apart, such as `two` and `led` in S3.
 */
const states = () => page.recoveries.map(r => `${r.sessionKey.slice(-3)} ${r.state} ${r.reason ?? ""} ${r.attempt}`)
const replyOf = async (sessionKey: string) => {
  await load(sessionKey)
  return page.reply
}
const faults: Record<string, () => Promise<void>> = {
  async "S1 page begins anew while it recovers"() {
    void page.prompt("Go")
    await untilLine(10)
    killAgent()
    const fresh = new Page(folder)
    fresh.chat = page.chat
    const request = { sessionKey: page.sessionKey, workspaceRoot: folder, cwd: folder, replay: true }
    // Calls the service directly to see the raw response. `page` isn't reloaded and must still
    // receive the whole reply.
    const answer = await page.chat.loadAcpSession(request)
    note("S1", { ...answer, sessionUpdates: undefined })
    const text = (answer as any).sessionUpdates.map((u: any) => u.notification.update.content?.text).join("|")
    note("S1", text.slice(0, 200))
    await expectWholeReply()
  },
  async "S3 two chats at once, and the agent is killed"() {
    const one = page.sessionKey
    const two = `${one}-two`
    void page.prompt("Go")
    await untilLine(5)
    await page.load(two, true)
    void page.prompt("Go")
    await untilLine(5)
    killAgent()
    // Counts distinct sessions, since one chat could report `terminal` twice.
    await until(() => new Set(page.recoveries.filter(r => r.state === "terminal").map(r => r.sessionKey)).size === 2)
    await sleep(300)
    note("S3", states())
    // Arguments are evaluated from left to right: the second chat's reply is compared before
    // `replyOf` switches the page to the first.
    note("S3", page.reply === allLines, (await replyOf(one)) === allLines)
    await expectNextAnswer()
  },
  async "S7 the gateway is stopped in a reply and started later"() {
    const answer = page.prompt("Go")
    await untilLine(20)
    // Set before the stop, so that a continued run says only this instead of repeating the lines.
    control({ turns: [[{ text: "The rest." }]] })
    await gateway.stop()
    note("S7", await answer)
    note("S7", await page.prompt("Next?"))
    note("S7 load", { ...await page.chat.loadAcpSession({ sessionKey: `${page.sessionKey}`, workspaceRoot: folder, cwd: folder }), sessionUpdates: 0 } )
    await sleep(3000)
    await gateway.start()
    await until(isSettled)
    await sleep(500)
    note("S7", states(), page.reply.slice(-40))
    await expectNextAnswer()
  },
  async "S8 stopped while the gateway is away in a reply"() {
    const answer = page.prompt("Go")
    await untilLine(20)
    control({ turns: [[{ text: "The rest." }]] })
    process.kill(gateway.getStatus().pid!, "SIGKILL")
    note("S8", await answer)
    // The recovery is cancelled before the session is checked, so it ends even if this call
    // returns a failure. The abort of its run waits for the gateway.
    note("S8 cancel", await chat.runtime.cancelSession(page))
    await sleep(4000)
    note("S8", states(), page.reply.slice(-40), gateway.getStatus().state)
    await expectNextAnswer()
    note("S8", page.reply.slice(-60))
  },
  async "S9 the run of a chat behind is stopped after coming back"() {
    const { sessionKey } = page
    void page.prompt("Go")
    await untilLine(10)
    await load(`${sessionKey}-b`)
    killAgent()
    await until(() => page.recoveries.at(-1)?.state === "running")
    note("S9 prompt in the other", await page.ask("x"))
    // The chat must be shown again first, since `cancelSession` refuses a session that isn't the
    // shown one.
    note("S9", { ...await load(sessionKey), sessionUpdates: 0 })
    note("S9", await chat.runtime.cancelSession(page))
    await until(isSettled)
    note("S9", states())
    await expectNextAnswer()
  },
}

it.each(Object.entries(faults))("%s", { timeout: 30_000 }, async (name, happen) => {
  page.recoveries.length = 0
  page.questions.length = 0
  page.updates.length = 0
  control({ turns: [lines(lineCount)] })
  const sessionKey = `agent:main:${name.replaceAll(/\W+/g, "-")}`
  expect(await page.load(sessionKey, true)).toMatchObject({ success: true })
  await happen()
})
