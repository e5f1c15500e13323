import { spawnSync } from "node:child_process"
import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { runCommand } from "../testing/command-line.ts"

const home = mkdtempSync(join(tmpdir(), "cli-"))
afterAll(() => rmSync(home, { recursive: true }))

test("-h lists the commands, and --help explains one of them", async () => {
  const [all, one] = await Promise.all([runCommand(home, "-h"), runCommand(home, "devices", "--help")])
  expect(all).toMatchObject({ code: 0, stdout: expect.stringContaining("doctor [--fix]") })
  expect(one).toMatchObject({ code: 0, stdout: expect.stringMatching(/^Usage: brantlix devices approve/) })
})

test("doctor warns about models whose provider is invalid or missing", async () => {
  const providers = {
    a: { name: "Acme", api: "telepathy", baseUrl: "https://example.org" },
    b: { baseUrl: "localhost:11434" },
    good: { baseUrl: "http://localhost:11434" },
  }
  const list = [{ id: "main", model: { primary: "good/m", fallbacks: ["nowhere/m"] } }]
  mkdirSync(join(home, ".brantlix"))
  const config = {
    agents: { defaults: { model: { primary: "a/m", fallbacks: ["b/m"] } }, list },
    models: { providers },
  }
  writeFileSync(join(home, ".brantlix", "brantlix.json"), JSON.stringify(config))
  const { code, stdout } = await runCommand(home, "doctor")
  expect(code).toBe(0)
  expect(stdout.trim().split("\n")).toEqual([
    'warning: agents.defaults.model: The "api" of the provider "Acme" is not supported: telepathy',
    expect.stringContaining('The baseUrl of the provider "b" is no address: localhost:11434'),
    expect.stringMatching(/^warning: agents\.list\.main\.model: The provider "nowhere" .* is not set up/),
  ])
})

test("doctor --fix repairs linked settings, and makes the old ones readable only by their owner", async () => {
  const own = mkdtempSync(join(home, "linked-"))
  const dotfiles = join(own, "dotfiles")
  for (const folder of [dotfiles, join(own, ".brantlix")]) mkdirSync(folder)
  const link = join(own, ".brantlix", "brantlix.json")
  writeFileSync(join(dotfiles, "brantlix.json"), '{ "key": ', { mode: 0o644 })
  symlinkSync(join(dotfiles, "brantlix.json"), link)
  writeFileSync(`${link}.last-good`, "{}", { mode: 0o600 })
  expect(await runCommand(own, "doctor", "--fix")).toMatchObject({ code: 0 })
  expect(lstatSync(link).isSymbolicLink()).toBe(true)
  expect(readFileSync(link, "utf8")).toBe("{}")
  const modes = readdirSync(dotfiles).map(name => statSync(join(dotfiles, name)).mode & 0o777)
  expect(modes).toEqual([0o600, 0o600])
})

test("an unknown command fails with a list of the known ones", async () => {
  expect(await runCommand(home, "fly")).toMatchObject({ code: 2, stderr: expect.stringContaining("doctor") })
})

test("completion is added to the shell's profile only once, below its other lines", async () => {
  const profile = join(home, ".bashrc")
  writeFileSync(profile, "alias a=b")
  process.env.SHELL = "/bin/bash"
  const [written, installed] = await Promise.all([
    runCommand(home, "completion", "--write-state"),
    runCommand(home, "completion", "--install", "-y"),
  ])
  const again = await runCommand(home, "completion", "--install", "-y")
  expect([written.code, installed.code, again.code]).toEqual([0, 0, 0])
  expect(readFileSync(profile, "utf8").trim().split("\n")).toEqual([
    "alias a=b",
    expect.stringContaining("brantlix.bash"),
  ])

  const press = "COMP_WORDS=(brantlix gateway --p) COMP_CWORD=2; _brantlix; echo $COMPREPLY"
  const shell = spawnSync("bash", ["-c", `. ${profile}; ${press}`], { encoding: "utf8" })
  expect(shell).toMatchObject({ stdout: "--port\n", stderr: "" })
})
