import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test, vi } from "vitest"
import { toolContext } from "../testing/tool-context.ts"

const home = mkdtempSync(join(tmpdir(), "terminal-environment-"))
afterAll(() => rmSync(home, { recursive: true }))
// A file that can't be read mustn't keep commands from running.
symlinkSync(".zshrc", join(home, ".zshrc"))

const tessro = "/opt/tessro/bin"

test.each([
  [
    "the variables that it exports",
    [
      "case $- in *i*) ;; *) return ;; esac",
      "echo Hello",
      "sleep 60 &",
      "export JAVA_HOME=~/java PATH=~/.nvm/bin:$PATH",
    ],
    { JAVA_HOME: `${home}/java`, PATH: `${home}/.nvm/bin:${tessro}:/usr/bin:/bin` },
  ],
  [
    "a replaced PATH, even if it starts tmux",
    ["export PATH=/usr/bin:/bin", '[ -z "$TMUX" ] && exec false'],
    { PATH: `/usr/bin:/bin:${tessro}` },
  ],
  [
    "the user's own key, but not what Tessro has set",
    ["export SOME_KEY=mine http_proxy=http://other BRANTLIX_STATE_DIR=/other"],
    { SOME_KEY: "mine" },
  ],
  ["nothing if it ends the shell", ["export JAVA_HOME=~/java", "exit"], {}],
])("without a terminal, commands get from ~/.bashrc %s", async (_name, lines, known) => {
  writeFileSync(join(home, ".bashrc"), lines.join("\n"))
  const state = join(home, "state")
  mkdirSync(state, { recursive: true })
  const variables = {
    HOME: home,
    SHELL: "/bin/bash",
    PATH: `${tessro}:/usr/bin:/bin`,
    JAVA_HOME: "/usr",
    SOME_KEY: "an account's",
    http_proxy: "http://settings",
    BRANTLIX_STATE_DIR: state,
  }
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value)
  vi.stubEnv("BRANTLIX_OWN_VARIABLES", JSON.stringify({ SOME_KEY: null }))
  vi.stubEnv("TERM", undefined)
  // The module caches the shell's response.
  vi.resetModules()
  const { commandEnvironment } = await import("./command-environment.ts")
  const { SOME_KEY: _, ...given } = variables
  const environment = await commandEnvironment(toolContext(home))
  expect(environment).toMatchObject({ ...given, ...known })
  expect(environment.SOME_KEY).toBe("SOME_KEY" in known ? known.SOME_KEY : undefined)
  expect(environment).not.toHaveProperty("TMUX")
  writeFileSync(join(home, ".bashrc"), "export JAVA_HOME=/new")
  expect(await commandEnvironment(toolContext(home))).toMatchObject({ JAVA_HOME: "/new" })
})

test("two commands can use LibreOffice at a time, since each has a profile of its own", async () => {
  const { commandEnvironment } = await import("./command-environment.ts")
  const [one, other] = await Promise.all([1, 2].map(() => commandEnvironment(toolContext(home))))
  expect(one!.UserInstallation).toMatch(/^file:\/\//)
  expect(one!.UserInstallation).not.toBe(other!.UserInstallation)
})
