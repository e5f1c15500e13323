import { existsSync, readFileSync } from "node:fs"
import { text } from "node:stream/consumers"
import { expect, test } from "vitest"
import { chat, start } from "../testing/chat.ts"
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

test.runIf(process.platform === "linux")("a command leaves memory and time to the window", async () => {
  const command = "nice; cat /proc/self/oom_score_adj"
  const { stdout } = startGroup(command, { env: process.env })
  expect(await text(stdout!)).toMatch(/^[1-9]\d*\n500\n/)
  await endAllGroups()
})
