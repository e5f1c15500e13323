/*
 * Kills the real agent process at random moments and checks that the page still ends up with the
 * complete reply, without gaps or repeats. Each round creates a session, starts a slow scripted
 * reply, kills the agent one to three times, in some rounds switching sessions after each kill,
 * and then asks a short follow-up. The control file scripts the replies, and `page` joins what
 * arrives into text. Failed rounds are gathered in `bad` and judged once at the end, so one
 * failure does not hide later ones.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { afterAll, beforeAll, expect, it, vi } from "vitest"
import { app } from "#shell"
import type { TestControl } from "../../../gateway/config/test-control.ts"
import { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { type ChatParts, createChatParts } from "../chat-parts.ts"
import { createChatHostService } from "../chat-service.ts"
import { snapshotAcpTrace } from "../trace-ring.ts"
import { Page } from "./faults-page.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-acp-faults-"))
const folder = join(home, "work")
const controlFile = join(home, "control.json")
let gateway: GatewayManager
let chat: ChatParts
const page = new Page(folder)

const control = (value: TestControl) => writeFileSync(controlFile, JSON.stringify(value))

const lineCount = 60
const allLines = Array.from({ length: lineCount }, (_, index) => `Line ${index + 1}\n`).join("")
/**
 * The waits add up to 60 × 15 = 900 ms, which leaves time to kill the agent in the middle of the
 * reply.
 */
const slow = [{ repeat: lineCount, steps: [{ text: "Line {n}\n" }, { waitMs: 15 }] }]
const short = [{ text: "Short answer." }]
const ask = [
  { text: "May I? " },
  { tool: { name: "exec", input: { command: "echo done > ran" } } },
  { text: "Thanks." },
]

/** The agent's processes of this test. */
function agentPids(): number[] {
  return readdirSync("/proc").flatMap(entry => {
    const read = (file: string) => readFileSync(`/proc/${entry}/${file}`, "utf8")
    try {
      const isAgent = read("cmdline").includes("brantlix.mjs\0acp\0")
      // In `stat`, the state and then the parent's id follow the name in parentheses: "12 (node) S
      // 34 …" gives "34". Only children of this test process count, so agents started by others
      // are left alone.
      return isAgent && read("stat").split(") ")[1]?.split(" ")[1] === String(process.pid)
        ? [Number(entry)]
        : []
    } catch {
      // Entries of `/proc` that are not processes end up here, as do processes that exit while
      // being read.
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

async function isIdle() {
  return ((await gateway.rpc("health", {})) as { activeRuns: number }).activeRuns === 0
}

beforeAll(async () => {
  // Set before the gateway is created and started, so that home, control file and data folder are
  // the temporary ones from the start.
  vi.stubEnv("HOME", home)
  vi.stubEnv("BRANTLIX_TEST_CONTROL", controlFile)
  app.setPath("userData", join(home, "data"))
  for (const level of ["debug", "info", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  mkdirSync(folder)
  control({})
  gateway = new GatewayManager()
  chat = createChatParts(gateway, page.hear)
  page.chat = createChatHostService({ gatewayManager: gateway, chat })
  await gateway.start()
})

afterAll(async () => {
  await chat.runtime.close()
  await gateway.stop()
  rmSync(home, { recursive: true, force: true })
})

it("stress", { timeout: 900_000 }, async () => {
  const seed = Number(process.env.SEED ?? Date.now())
  let state = seed
  // Gives a whole number from 0 to n - 1. The same `SEED` repeats the choices and pauses, but not
  // the exact timing of the processes.
  const random = (n: number) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return Math.floor((state / 2147483648) * n)
  }
  const bad: unknown[] = []
  for (let i = 0; i < 100; i++) {
    // Emptied so that `isSettled` cannot take the final state of an earlier round for this one's.
    page.recoveries.length = 0
    control({ turns: [slow] })
    const sessionKey = `agent:main:stress-${i}`
    const created = await page.load(sessionKey, true)
    if (!created.success) {
      bad.push([i, "create", created])
      continue
    }
    // Not awaited yet, since the kills have to happen while the prompt is running.
    const answer = page.prompt("Go")
    const log: unknown[] = []
    const t0 = Date.now()
    const kills = 1 + random(3)
    const switching = random(3) === 0
    for (let k = 0; k < kills; k++) {
      await sleep(random(700))
      killAgent()
      log.push(["kill", Date.now() - t0])
      if (switching) {
        await sleep(random(300))
        const a = await page.load(`${sessionKey}-other`, random(2) === 0 ? false : false)
        log.push(["other", Date.now() - t0, a.success || a.error])
        await sleep(random(300))
        let b = await page.load(sessionKey)
        if (!b.success) {
          b = await page.load(sessionKey)
        }
        log.push([
          "back",
          Date.now() - t0,
          b.success ? { g: b.generation, r: "resumedActivePrompt" in b } : b.error,
        ])
      }
    }
    const first = await answer
    log.push(["answer", Date.now() - t0, JSON.stringify(first)])
    // A timeout is only noted here. A kill that comes after the reply has ended may bring no
    // recovery state at all, so the text decides whether the round failed.
    await until(isSettled).catch(() => log.push("never settled"))
    log.push(["settled", Date.now() - t0, JSON.stringify(page.recoveries.map(r => [r.state, r.reason]))])
    await until(() => page.reply === allLines).catch(() => {})
    if (page.reply !== allLines) bad.push([i, log, page.reply.length, allLines.length, page.reply.slice(-40)])
    else {
      control({ turns: [short] })
      const next = await page.ask("next")
      if (!next.success || !page.reply.endsWith("Short answer."))
        bad.push([i, log, "next", next, page.reply.slice(-50)])
    }
  }
  // Written before the assertion, so that the seed and the logs of failed rounds are kept when the
  // test fails.
  writeFileSync("/tmp/home-acp/stress.json", JSON.stringify({ seed, bad }, null, 1))
  expect(bad.length).toBe(0)
})
