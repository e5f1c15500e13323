import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { expect, onTestFinished, test } from "vitest"
import { chat, start } from "../testing/chat.ts"
import { toolContext } from "../testing/tool-context.ts"
import { exec } from "./exec.ts"
import { endAllGroups, startGroup } from "./process-groups.ts"

/** One that has ended counts as such before anybody has collected it. */
function isAlive(pid: number) {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, "utf8"))
  } catch {
    return false
  }
}

test.runIf(process.platform === "linux").each(["SIGTERM", "SIGKILL"] as const)(
  "a command that has left its group ends with the gateway (%s)",
  async signal => {
    const command = "setsid sh -c 'echo $$ > pid; exec sleep 300' > /dev/null 2>&1 &"
    const gateway = await start({
      config: { tools: { exec: { security: "full", ask: "off" } } },
      turns: [[{ tool: { name: "exec", input: { command } } }, { text: "Started" }]],
    })
    await gateway.call("chat.send", { sessionKey: chat, message: "Go", idempotencyKey: "1" })
    const file = gateway.path("workspace", "pid")
    const pid = Number(await gateway.until(() => existsSync(file) && readFileSync(file, "utf8").trim()))
    await gateway.event("agent", ({ stream }) => stream === "assistant")
    expect(isAlive(pid)).toBe(true)
    await gateway.end(signal)
    await expect.poll(() => isAlive(pid), { timeout: 20_000 }).toBe(false)
  },
)

test.runIf(process.platform === "linux")(
  "a stopped command has time to tidy up, and what it leaves outside of its group ends too",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "stopped-"))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    const isThere = (name: string) => existsSync(join(folder, name))
    // A second request to end finds no trap.
    const command = `sh -c 'trap "trap - TERM; sleep 1.2; touch tidied; exit" TERM
      setsid sh -c "echo \\$\\$ > pid; exec sleep 300" & while :; do sleep 0.1; done'`
    const stop = new AbortController()
    const run = exec.run({ command }, { ...toolContext(folder), signal: stop.signal })
    await expect.poll(() => isThere("pid") && readFileSync(join(folder, "pid"), "utf8")).toBeTruthy()
    const pid = Number(readFileSync(join(folder, "pid"), "utf8"))
    stop.abort()
    expect(await run).toMatchObject({ isError: true })
    void endAllGroups()
    await expect.poll(() => isThere("tidied"), { timeout: 10_000 }).toBe(true)
    await expect.poll(() => isAlive(pid), { timeout: 10_000 }).toBe(false)
  },
)

test.runIf(process.platform === "linux")("a command leaves memory and time to the window", async () => {
  const command = "nice; cat /proc/self/oom_score_adj"
  const { stdout } = startGroup(command, { env: process.env })
  expect(await text(stdout!)).toMatch(/^[1-9]\d*\n500\n/)
  await endAllGroups()
})
