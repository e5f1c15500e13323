import { once } from "node:events"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, it, vi } from "vitest"
import { spawnNodeEntry } from "./node-entry.ts"
import { realSystem } from "./process-system.ts"
import { forceKillProcessTree, stopProcessTree } from "./stop-process-tree.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-stop-"))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

function start(code: string) {
  const entryScript = join(folder, "entry.mjs")
  writeFileSync(entryScript, code)
  return spawnNodeEntry({ entryScript, args: [], cwd: folder, env: process.env, nodeExecutable: null })
}

it("a child that has already ended isn't killed", async () => {
  const child = start("process.exit(0)")
  await once(child, "exit")
  const kill = vi.spyOn(process, "kill")
  const run = vi.fn(realSystem.run)
  await stopProcessTree(child)
  await stopProcessTree(child, { gracefulTimeoutMs: 5000 }, { ...realSystem, platform: "win32", run })
  forceKillProcessTree(child)
  expect(kill).not.toHaveBeenCalled()
  expect(run).not.toHaveBeenCalled()
})

it("a child that doesn't end in time is killed, together with its own children", async () => {
  const child = start(`import { spawn } from "node:child_process"
    const command = spawn("sleep", ["60"], { detached: true })
    command.on("spawn", () => console.log(command.pid))`)
  const [output] = await once(child.stdout!, "data")
  const command = Number(String(output))
  process.kill(child.pid!, "SIGSTOP")
  const exit = once(child, "exit")
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  const stopped = stopProcessTree(child)
  vi.advanceTimersByTime(5000)
  vi.useRealTimers()
  await stopped
  expect(await exit).toEqual([137, "SIGKILL"])
  await expect
    .poll(() => realSystem.run("ps", ["-o", "stat=", "-p", String(command)], 5000).catch(() => "gone"))
    .toMatch(/^(gone|Z.*)\s*$/)
})
