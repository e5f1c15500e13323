import { spawnSync } from "node:child_process"
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, afterEach, expect, test, vi } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { exec } from "./exec.ts"
import type { ToolResult } from "./tool.ts"

const folder = mkdtempSync(join(tmpdir(), "exec-"))
afterAll(() => rmSync(folder, { recursive: true }))
afterEach(() => vi.unstubAllEnvs())

async function outputOf(command: string) {
  const { details } = (await exec.run({ command }, toolContext(folder))) as ToolResult
  return String(details!.output)
}

test("a command gets the user's variables and none of this program's secrets", async () => {
  const own = { REPLACED_KEY: "the user's", ADDED_KEY: null }
  const variables = {
    REPLACED_KEY: "an account's",
    ADDED_KEY: "an account's",
    UNTOUCHED_KEY: "the user's other",
    BRANTLIX_OWN_VARIABLES: JSON.stringify(own),
    BRANTLIX_GATEWAY_TOKEN: "secret",
  }
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value)
  const lines = (await outputOf("env")).split("\n").filter(line => /_KEY=|secret|account/.test(line))
  expect(lines.sort()).toEqual(["REPLACED_KEY=the user's", "UNTOUCHED_KEY=the user's other"])
})

test("all of a long output is in a file", async () => {
  const { content } = (await exec.run({ command: "seq 20000" }, toolContext(folder))) as ToolResult
  const text = content[0]?.type === "text" ? content[0].text : ""
  expect(text).toMatch(/^Exit code: 0\n1\n2\n[\s\S]+\n20000$/)
  const file = /\S+output\.txt/.exec(text)![0]
  expect(readFileSync(file, "utf8").split("\n")).toHaveLength(20001)
  rmSync(dirname(file), { recursive: true })
})

const hasGit = spawnSync("git", ["--version"]).status === 0

test.runIf(hasGit)("git waits for no editor", async () => {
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
