import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { expect, onTestFinished, test, vi } from "vitest"
import { chatKey, start } from "../testing/chat.ts"
import { toolContext } from "../testing/tool-context.ts"
import { exec } from "./exec.ts"
import { endAllGroups, startGroup } from "./process-groups.ts"

/** Whether a process is running. A zombie isn't: it has ended, but its parent hasn't collected it. */
function isAlive(pid: number) {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, "utf8"))
  } catch {
    return false
  }
}

test.runIf(process.platform === "linux").each(["SIGTERM", "SIGKILL"] as const)(
  "ending the gateway with %s kills a detached command, but not what it opened for the user",
  async signal => {
    const programs = mkdtempSync(join(tmpdir(), "programs-"))
    onTestFinished(() => rmSync(programs, { recursive: true }))
    const start300 = "echo $$ > $0; exec sleep 300"
    writeFileSync(join(programs, "xdg-open"), `#!/bin/sh\nexec sh -c '${start300}' "$1"`, { mode: 0o755 })
    const command = `setsid sh -c '${start300}' left > /dev/null 2>&1 & xdg-open users`
    const gateway = await start({
      config: { tools: { exec: { security: "full", ask: "off" } } },
      turns: [[{ tool: { name: "exec", input: { command } } }, { text: "Started" }]],
      env: { PATH: `${programs}:${process.env.PATH}` },
    })
    await gateway.call("chat.send", { sessionKey: chatKey, message: "Go", idempotencyKey: "1" })
    await gateway.event("agent", ({ stream }) => stream === "assistant")
    const [left, users] = ["left", "users"].map(name =>
      Number(readFileSync(gateway.path("workspace", name), "utf8")),
    )
    onTestFinished(() => void process.kill(users!))
    expect(isAlive(left!)).toBe(true)
    await gateway.end(signal)
    await expect.poll(() => isAlive(left!), { timeout: 20_000 }).toBe(false)
    expect(isAlive(users!)).toBe(true)
  },
)

test.runIf(process.platform === "linux")(
  "a stopped command can clean up, and its detached processes end, too",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "stopped-"))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    const isThere = (name: string) => existsSync(join(folder, name))
    // The script handles only the first SIGTERM. A second one would end it before it has tidied up.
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

/** Creates a folder with one program in it. */
function installed(name: string, script: string): string {
  const folder = mkdtempSync(join(tmpdir(), "installed-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}`, { mode: 0o755 })
  return folder
}

test.runIf(process.platform === "linux")(
  "a tmux that a command starts gets the user's environment, without the gateway's variables",
  async () => {
    const path = `${installed("tmux", "env")}:/usr/bin:/bin`
    const { stdout } = startGroup("PATH=/added:$PATH; tmux; echo; env", {
      env: { PATH: path, GIT_EDITOR: "true", UserInstallation: "file:///tmp/office" },
    })
    const [inTmux, beside] = (await text(stdout!)).split("\n\n")
    expect(inTmux!.split("\n")).toContain(`PATH=/added:${path}`)
    expect(inTmux).not.toMatch(/BRANTLIX|GIT_EDITOR|UserInstallation/)
    expect(beside).toContain("BRANTLIX_COMMAND_OF")
    await endAllGroups()
  },
)

test.runIf(process.platform === "linux")(
  "a failing xdg-open passes on its error message and exit code",
  async () => {
    const path = `${installed("xdg-open", 'echo "no $1" >&2; exit 4')}:/usr/bin:/bin`
    const { stdout } = startGroup("xdg-open 'a b' 2>&1; echo $?", { env: { PATH: path } })
    expect(await text(stdout!)).toBe("no a b\n4\n")
    await endAllGroups()
  },
)

test.runIf(process.platform === "linux").each([
  ["soffice a", "user", "user"],
  ["soffice --headless a", "command", "command"],
  // The user's macros and extensions are in the user's profile.
  ["soffice --headless macro:///a", "command", "user"],
  ["unopkg add a", "user", "user"],
  ["gimp a", "user", "user"],
  ["gimp -i a", "command", "command"],
  ["gio open a", "user", "user"],
  ["gio trash a", "command", "command"],
])(
  "the process of `%s` belongs to the %s, and its LibreOffice profile to the %s",
  async (command, ...owners) => {
    const [program = ""] = command.split(" ")
    const script = `[ "$BRANTLIX_COMMAND_OF" ] && process=command
    [ "$UserInstallation" ] && profile=command
    echo "$0 $*, \${process:-user}, \${profile:-user}" >"$(dirname "$0")/run"`
    const folder = installed(program, script)
    const { stdout } = startGroup(command, {
      env: { PATH: `${folder}:/usr/bin:/bin`, UserInstallation: "command" },
    })
    await text(stdout!)
    expect(readFileSync(join(folder, "run"), "utf8").trimEnd().split(", ")).toEqual([
      `${folder}/${command}`,
      ...owners,
    ])
    await endAllGroups()
  },
)

test.runIf(process.platform === "linux")(
  "each conversion by LibreOffice has a profile of its own, which is removed",
  async () => {
    const path = `${installed("soffice", 'echo "$UserInstallation"')}:/usr/bin:/bin`
    const { stdout } = startGroup("for i in 1 2; do soffice --convert-to pdf a & done; wait", {
      env: { PATH: path },
    })
    const profiles = (await text(stdout!)).trimEnd().split("\n")
    expect(new Set(profiles).size).toBe(2)
    const left = () => profiles.filter(profile => existsSync(new URL(profile)))
    await vi.waitFor(() => expect(left()).toEqual([]), 10_000)
    await endAllGroups()
  },
)

test.runIf(process.platform === "linux")("`which` prints the path of the real program", async () => {
  const folder = installed("firefox", "")
  const { stdout } = startGroup("which firefox", { env: { PATH: `${folder}:/usr/bin:/bin` } })
  expect(await text(stdout!)).toBe(`${folder}/firefox\n`)
})

test.runIf(process.platform === "linux")(
  "stopping a command interrupts its database client with SIGINT",
  async () => {
    const folder = installed("psql", "trap 'touch cancelled; exit 1' INT\ntouch begun\nwhile :; do :; done")
    const isThere = (name: string) => existsSync(join(folder, name))
    const stop = new AbortController()
    const command = "timeout 60 ./psql; touch next"
    const run = exec.run({ command }, { ...toolContext(folder), signal: stop.signal })
    await expect.poll(() => isThere("begun")).toBe(true)
    stop.abort()
    await run
    await endAllGroups()
    expect([isThere("cancelled"), isThere("next")]).toEqual([true, false])
  },
)

test.runIf(process.platform === "linux")(
  "a command that ends a server by its name doesn't end itself",
  async () => {
    const { stdout } = startGroup("pkill -f 'java server.jar'; echo started", { env: process.env })
    expect(await text(stdout!)).toBe("started\n")
    await endAllGroups()
  },
)

test("a command's trap can write to a descriptor that it has opened", async () => {
  const { stdout } = startGroup("exec 3>&1 >/dev/null; trap 'echo ended >&3' EXIT", { env: process.env })
  expect(await text(stdout!)).toBe("ended\n")
  await endAllGroups()
})

test("a command can be longer than Linux allows an argument to be, and doesn't get its pipe", async () => {
  const command = `(cat <&3) 2>/dev/null || echo closed; cat <<'END' | wc -c\n${"x".repeat(999_999)}\nEND`
  const { stdout } = startGroup(command, { env: process.env })
  expect(await text(stdout!)).toMatch(/^closed\n *1000000\n$/)
  await endAllGroups()
})

test.runIf(process.platform === "linux")(
  "commands run with a lower priority, and are killed first if memory runs out",
  async () => {
    const command = "nice; cat /proc/self/oom_score_adj"
    const { stdout } = startGroup(command, { env: process.env })
    expect(await text(stdout!)).toMatch(/^[1-9]\d*\n500\n/)
    await endAllGroups()
  },
)
