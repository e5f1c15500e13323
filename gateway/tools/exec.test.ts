import { spawnSync } from "node:child_process"
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, afterEach, expect, test, vi } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { exec } from "./exec.ts"
import { dropOldOutputs } from "./long-output.ts"
import { search } from "./search.ts"
import type { ToolResult } from "./tool.ts"

const folder = mkdtempSync(join(tmpdir(), "exec-"))
afterAll(() => rmSync(folder, { recursive: true }))
afterEach(() => vi.unstubAllEnvs())

async function outputOf(command: string) {
  const { details } = (await exec.run({ command }, toolContext(folder))) as ToolResult
  return String(details!.output)
}

test("a command gets the user's environment variables, but not the gateway's secrets", async () => {
  const ownFolder = dirname(process.execPath)
  const own = { REPLACED_KEY: "the user's", ADDED_KEY: null }
  const variables = {
    REPLACED_KEY: "an account's",
    ADDED_KEY: "an account's",
    UNTOUCHED_KEY: "the user's other",
    BRANTLIX_OWN_VARIABLES: JSON.stringify(own),
    BRANTLIX_GATEWAY_TOKEN: "secret",
    BRANTLIX_NO_RESPAWN: "1",
    PATH: `${ownFolder}:/usr/bin:/bin`,
  }
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value)
  const lines = (await outputOf("env"))
    .split("\n")
    .filter(line => /^PATH=|_KEY=|secret|account|RESPAWN/.test(line))
  expect(lines.sort()).toEqual([
    expect.stringMatching(`[=:]/usr/bin:/bin:${ownFolder}$`),
    "REPLACED_KEY=the user's",
    "UNTOUCHED_KEY=the user's other",
  ])
})

test("a command that only reads runs no program of its folder", async () => {
  writeFileSync(join(folder, "ls"), "#!/bin/sh\necho somebody else\n", { mode: 0o755 })
  vi.stubEnv("PATH", `.:${process.env.PATH}`)
  expect(await outputOf("ls -d . && echo -e 'a\\nb'")).toBe(".\na\nb")
})

const textOf = (result: ToolResult | string) => {
  const [part] = (result as ToolResult).content
  return part?.type === "text" ? part.text : ""
}

test("a long output is truncated, and stored as a whole in a private file for a week", async () => {
  vi.stubEnv("BRANTLIX_STATE_DIR", folder)
  const context = toolContext(folder)
  const color = String.raw`\033[31mline %s\033[0m\r\n`
  const text = textOf(await exec.run({ command: `printf '${color}' $(seq 9000)` }, context))
  expect(text).toMatch(/^Exit code: 0\nline 1\nline 2\n[\s\S]+\nline 9000$/)
  expect(text.length).toBeLessThan(25 * 1024)
  const file = /\S+\.txt/.exec(text)![0]
  expect(readFileSync(file, "utf8")).toBe(Array.from({ length: 9000 }, (_, i) => `line ${i + 1}\n`).join(""))
  expect(await search.run({ pattern: "^line 4500$", path: file }, context)).toContain("4500:line 4500")
  expect([file, dirname(file)].map(path => statSync(path).mode & 0o077)).toEqual([0, 0])

  const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 60 * 60_000)
  for (const [days, isThere] of [
    [6, true],
    [8, false],
  ] as const) {
    utimesSync(file, daysAgo(days), daysAgo(days))
    dropOldOutputs()
    expect(existsSync(file)).toBe(isThere)
  }
})

test.each([
  ["a progress bar", String.raw`printf '%s%%\r' $(seq 40000); echo done`, "done"],
  ["a truncated progress bar", String.raw`printf '\r%s%%' $(seq 40000)`, "40000%"],
  ["ten million empty updates", String.raw`head -c 10000000 /dev/zero | tr '\0' '\r'; echo done`, "done"],
  [
    "a million unfinished titles",
    String.raw`yes "$(printf '\33]')" | head -1000000 | tr -d '\n'; echo done`,
    "done",
  ],
  ["a short output", "seq 4", "1\n2\n3\n4"],
])("%s is shown as in a terminal", async (_name, command, shown) => {
  expect(await outputOf(command)).toBe(shown)
})

test("the output of a very long line is truncated, not dropped", async () => {
  vi.stubEnv("BRANTLIX_STATE_DIR", folder)
  const text = textOf(
    await exec.run({ command: "printf 'x%.0s' $(seq 90000); echo; echo end" }, toolContext(folder)),
  )
  expect(text).toMatch(/^Exit code: 0\nx{4096}\n.+\nx{20000,}\nend$/)
})

test.each([
  ["sleep 9; ssh host make", "What it began by ssh may"],
  ["sleep 9; docker compose exec db psql", "What it began by docker compose exec may"],
  ["sleep 9; pkexec make install", "What it began by pkexec may"],
  ["sleep 9; cat ~/.ssh/config", ""],
])(
  "whether the timeout of %j warns about processes that may continue elsewhere",
  async (command, warning) => {
    const result = await exec.run({ command, timeoutSeconds: 0.1 }, toolContext(folder))
    expect(/What it began by .+ may|$/.exec(textOf(result))![0]).toBe(warning)
  },
)

test("what a program prints while it tidies up after the timeout isn't lost", async () => {
  const command = `sh -c 'trap "sleep 0.6; echo tidied up; exit" TERM; while :; do sleep 0.1; done'`
  const result = await exec.run({ command, timeoutSeconds: 0.5 }, toolContext(folder))
  expect(textOf(result)).toContain("tidied up")
})

test("a command can't show a folder of its own choice in its title", () => {
  const title = (command: string, cwd?: string) => exec.title({ command, cwd })
  expect(title("ls", "/a")).toBe("ls\n(in /a)")
  expect(title(`rm -rf ./* #${" ".repeat(90)}(in /tmp)`)).toMatch(/\n\(in \.\)$/)
})

test("the model learns how to ask for the password that sudo can't ask for, but not for another machine", async () => {
  const refusal = "sudo: a terminal is required to read the password; either use the -S option"
  const run = async (command: string) => textOf(await exec.run({ command }, toolContext(folder)))
  expect(await run(`echo '${refusal}' >&2; exit 1`)).toMatch(/^Exit code: 1\. .+pkexec/)
  expect(await run(`ssh() { echo '${refusal}' >&2; }; ssh host sudo id`)).not.toContain("pkexec")
})

const hasPython = spawnSync("python3", ["--version"]).status === 0

test.runIf(hasPython)("what a Python script has printed isn't lost when it is ended", async () => {
  vi.stubEnv("PYTHONUNBUFFERED", undefined)
  const script = `import os; print("so far"); os.kill(os.getpid(), 9)`
  expect(await outputOf(`python3 -c '${script}' | tee log`)).toContain("so far")
})

test.runIf(hasPython)("a Python script whose output is piped into head runs to its end", async () => {
  vi.stubEnv("PYTHONUNBUFFERED", undefined)
  const script = `import time; print("first"); time.sleep(0.3); print("second"); open("finished", "w")`
  expect(await outputOf(`python3 -c '${script}' | head -n 1; ls finished`)).toContain("first\nfinished")
})

const hasGit = spawnSync("git", ["--version"]).status === 0

test.runIf(hasGit)("git commands don't wait for an editor", async () => {
  for (const name of ["EDITOR", "VISUAL", "GIT_EDITOR", "GIT_SEQUENCE_EDITOR"]) vi.stubEnv(name, "sleep 600;")
  const git = "git -c user.name=A -c user.email=a@example.com"
  const commit = (message: string) => `${git} commit -q --allow-empty -m ${message}`
  const output = await outputOf(`
    git init -q -b main
    ${commit("one")} && git branch side && ${commit("two")} && git checkout -q side && ${commit("three")}
    ${git} commit --allow-empty || echo refused
    ${git} commit -q --allow-empty --amend
    ${git} merge -q main
    ${git} rebase -q -i --root --keep-empty
    git log --format=%s`)
  expect(output).toContain("refused")
  expect(output.trim().split("\n").slice(-3).sort()).toEqual(["one", "three", "two"])
})
