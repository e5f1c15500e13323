import { existsSync, readdirSync } from "node:fs"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { runBrantlixDoctor } from "./run-doctor.ts"

const home = temporaryHome()

beforeEach(() => {
  for (const level of ["debug", "info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue()
  app.isPackaged = true
  app.getResourcesPath = () => home.path("release")
  // Creates the doctor's working directory.
  home.write("release/brantlix/package.json", {})
})
afterEach(() => void vi.useRealTimers())

const program = (code: string) => home.write("release/brantlix/brantlix.mjs", code)

test("returns the doctor's output, up to 10 MiB of each stream", async () => {
  // One byte before characters of two bytes each: chunks begin and end within a character.
  program(`import { writeSync } from "node:fs"
    const say = (to, text) => { for (let left = Buffer.from(text); left.length; ) try { left = left.subarray(writeSync(to, left)) } catch {} }
    say(2, process.argv.slice(2).join(" "))
    say(1, "x" + "é".repeat(5.5 * 1024 * 1024))
    process.exit(3)`)
  const result = await runBrantlixDoctor("diagnose")
  expect({ ...result, stdout: "" }).toEqual({
    mode: "diagnose",
    success: false,
    exitCode: 3,
    stdout: "",
    stderr: "doctor --non-interactive",
    command: "brantlix doctor --non-interactive",
    cwd: home.path("release/brantlix"),
    durationMs: expect.any(Number),
  })
  expect(result.stdout === `x${"é".repeat(5 * 1024 * 1024 - 1)}`).toBe(true)
  expect(vi.mocked(console.warn).mock.calls.flat().join()).toMatch(
    /^[^,]*stdout exceeded 10485760 bytes; truncating additional output$/,
  )
})

test("a repair copies the configuration first, and doesn't run if that fails", async () => {
  program(`import { writeFileSync } from "node:fs"
    writeFileSync(process.env.HOME + "/.brantlix/brantlix.json", "{}")`)
  home.write(".brantlix/brantlix.json", "{ damaged")
  // A start of the gateway can run a repair at the same time.
  const both = await Promise.all([runBrantlixDoctor("fix"), runBrantlixDoctor("fix")])
  expect(both).toMatchObject([{ exitCode: 0 }, { exitCode: 0 }])
  expect(home.read(".brantlix/brantlix.json")).toBe("{}")
  const [copy] = readdirSync(home.path(".brantlix")).filter(name => name !== "brantlix.json")
  expect(home.read(`.brantlix/${copy}`)).toBe("{ damaged")

  vi.stubEnv("BRANTLIX_CONFIG_PATH", home.path(".brantlix"))
  const refused = await runBrantlixDoctor("fix")
  expect(refused).toMatchObject({ success: false, exitCode: null, error: expect.stringContaining("copied") })
})

test("a doctor that hangs is killed with all its child processes", async () => {
  program(`import { spawn } from "node:child_process"
    import { renameSync } from "node:fs"
    // The shell ends at once: its command has no parent then.
    const shell = spawn("sh", ["-c", 'sleep 1000 & echo -n $! > "$HOME/pid"'], { stdio: "inherit" })
    console.log("looking")
    process.on("SIGTERM", () => {})
    setInterval(() => {}, 1000)
    shell.on("exit", () => renameSync(process.env.HOME + "/pid", process.env.HOME + "/child"))`)
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  const running = runBrantlixDoctor("diagnose")
  await expect.poll(() => home.has("child")).toBe(true)
  const pid = home.read("child")
  vi.advanceTimersByTime(60_000)
  expect(await running).toMatchObject({
    success: false,
    exitCode: null,
    stdout: "looking\n",
    timedOut: true,
    error: "Timed out after 60000ms",
  })
  vi.useRealTimers()
  await expect.poll(() => existsSync(`/proc/${pid}/exe`)).toBe(false)
})

test("without the gateway's program, the doctor returns an error", async () => {
  const { error, success, exitCode } = await runBrantlixDoctor("diagnose")
  expect({ error, success, exitCode }).toEqual({
    success: false,
    exitCode: null,
    error: `Brantlix entry script not found at ${home.path("release/brantlix/brantlix.mjs")}`,
  })
})
