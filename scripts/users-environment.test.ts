import { execFileSync, spawnSync } from "node:child_process"
import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"

const folder = mkdtempSync(join(tmpdir(), "environment-"))
const module = JSON.stringify(join(import.meta.dirname, "users-environment.mjs"))
const print = `import { usersEnvironment } from ${module}; console.log(JSON.stringify(usersEnvironment()))`
writeFileSync(join(folder, "print.mjs"), print)
const spawn = `const env = { ...process.env, OWN: "1" }
require("child_process").spawnSync("node", ["print.mjs"], { env, stdio: "inherit" })`
writeFileSync(join(folder, "spawn.cjs"), spawn)
const scripts = {
  start: "exec node print.mjs",
  outer: "OWN=1 npm start --silent",
  spawn: "exec node spawn.cjs",
}
writeFileSync(join(folder, "package.json"), JSON.stringify({ scripts }))

const { PATH = "" } = process.env
const path = PATH.split(":").filter(entry => !/node_modules|node-gyp/.test(entry))
const env = { PATH: path.join(":"), HOME: folder, EMPTY: "", LINES: "a=1\nb=2" }
const hasNpm = process.platform === "linux" && spawnSync("npm", ["--version"], { env }).status === 0

const config = { npm_config_fund: "false" }
test.runIf(hasNpm).each([
  ["start", config],
  ["run start", config],
  // Variables that the user's own script sets are kept.
  ["run outer", { OWN: "1" }],
  ["run spawn", { OWN: "1" }],
])("npm %s adds nothing to the user's environment", (command, more) => {
  const options = { cwd: folder, env: { ...env, ...config }, encoding: "utf8" } as const
  const found = JSON.parse(execFileSync("npm", ["--silent", ...command.split(" ")], options))
  // Shells and npm itself set these.
  for (const name of ["PWD", "OLDPWD", "SHLVL", "_", "EDITOR"]) delete found[name]
  expect(found).toEqual({ ...env, ...more })
})

test("without npm to ask, its known variables are removed", () => {
  const PATH = "/a/node_modules/.bin:/npm/node-gyp-bin:/own/bin:/bin"
  const run = (env: object) => {
    const options = { env: { PATH, ...env }, encoding: "utf8" } as const
    return JSON.parse(execFileSync(process.execPath, [join(folder, "print.mjs")], options))
  }
  const added = { npm_lifecycle_script: "x", npm_node_execpath: "/gone", npm_config_prefix: "/usr" }
  expect(run({ ...added, NODE: "/x" })).toEqual({ PATH: "/own/bin:/bin" })
  expect(run({ NODE: "/x" })).toEqual({ PATH, NODE: "/x" })
})
