import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test, vi } from "vitest"
import { terminalEnvironment } from "./terminal-environment.ts"

const home = mkdtempSync(join(tmpdir(), "terminal-environment-"))
afterAll(() => rmSync(home, { recursive: true }))

test("what the shell's file for terminals sets is there without a terminal", async () => {
  const lines = [
    "case $- in *i*) ;; *) return ;; esac",
    "echo Hello",
    "sleep 60 &",
    "export JAVA_HOME=~/java NVM_DIR=~/.nvm",
  ]
  writeFileSync(join(home, ".bashrc"), [...lines, "PATH=~/.nvm/bin:$PATH"].join("\n"))
  vi.stubEnv("TERM", undefined)
  vi.stubEnv("SHELL", "/bin/bash")
  expect(
    await terminalEnvironment({ HOME: home, SHELL: "/bin/bash", PATH: "/usr/bin:/bin", JAVA_HOME: "/usr" }),
  ).toEqual({
    HOME: home,
    SHELL: "/bin/bash",
    JAVA_HOME: `${home}/java`,
    NVM_DIR: `${home}/.nvm`,
    PATH: `${home}/.nvm/bin:/usr/bin:/bin`,
  })
})
