import { execFile } from "node:child_process"
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { promisify } from "node:util"
import { beforeEach, expect, test } from "vitest"

/** A fake of npm. Like the real one, it deletes Tessro's Node and installs it again. Records each command. */
const npm = `
const { appendFileSync, existsSync, mkdirSync, rmSync, writeFileSync } = require("node:fs")
const command = process.argv[2]
appendFileSync(process.env.NOTES, command + " ")
if (process.env.FAILURE) {
  console.error(process.env.FAILURE)
  process.exit(1)
}
rmSync("node_modules", { recursive: true, force: true })
if (!existsSync(process.env.PATH.split(":")[0] + "/node")) throw "This npm runs on the Node that it has deleted"
Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200)
mkdirSync("node_modules/node/bin", { recursive: true })
writeFileSync("node_modules/node/bin/node", '#!/bin/sh\\nexec "${process.execPath}" "$@"', { mode: 0o755 })
`
const script = `
import { installPackages } from ${JSON.stringify(join(import.meta.dirname, "install-packages.mjs"))}
process.exit(installPackages(process.cwd()) ? 0 : 1)
`
let project: string

beforeEach(() => {
  project = mkdtempSync(join(tmpdir(), "a project "))
  writeFileSync(join(project, "npm-cli.js"), npm)
  changeLock("1")
})

const changeLock = (version: string) =>
  writeFileSync(
    join(project, "package-lock.json"),
    JSON.stringify({ packages: { "node_modules/node": { version } } }),
  )

/** Starts the installation as npm does, with the packages' own Node first in PATH. */
const install = (variables = {}) =>
  promisify(execFile)(process.execPath, ["--input-type=module", "--eval", script], {
    cwd: project,
    env: {
      ...process.env,
      PATH: `${project}/node_modules/node/bin:${process.env.PATH}`,
      npm_execpath: join(project, "npm-cli.js"),
      NOTES: join(project, "notes"),
      ...variables,
    },
  })
const notes = () => readFileSync(join(project, "notes"), "utf8")

test("each lock file is installed once, even by two simultaneous starts", async () => {
  await Promise.all([install(), install()])
  expect(notes()).toBe("install ci ")
  changeLock("2")
  await install()
  await install()
  expect(notes()).toBe("install ci install ci ")
})

test.each([
  ["npm error network request failed, reason: getaddrinfo ENOTFOUND registry", "cannot be reached"],
  ["npm error code ENOSPC", "too little room"],
  ["npm error certificate has expired", "could not be installed: certificate has expired"],
])("after the error '%s', the next start retries the installation", async (FAILURE, message) => {
  mkdirSync(join(project, "node_modules"))
  await expect(install({ FAILURE })).rejects.toMatchObject({ stderr: expect.stringContaining(message) })
  await install()
  expect(notes()).toBe("install install ci ")
})
