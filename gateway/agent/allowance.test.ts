import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { homedir, tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { exec } from "../tools/exec.ts"
import { allowanceFor, allowanceForFiles, knownSubcommand } from "./allowance.ts"

const call = (command: string, cwd?: string) => ({
  toolCallId: "call",
  name: "exec",
  title: "",
  kind: "execute" as const,
  input: { command, cwd },
  locations: [],
})

test.each([
  ["git status", "git status"],
  ["  git  status  -s", "git status"],
  ['git commit -am "What now? [1]"', "git commit"],
  ["git diff --stat HEAD~2 -- src/a.ts", "git diff"],
  ["git diff HEAD@{1} -- src/*.ts", "git diff"],
  ["git add *", "git add"],
  ["npm run build:page -- --watch", "npm run build:page"],
  ["pnpm test a", "pnpm test"],
  ["cargo build --release", "cargo build"],
  ["go test ./...", "go test"],
])("%s is allowed as %s", (command, known) => expect(knownSubcommand(command)).toBe(known))

test.each([
  "git push",
  "rm -rf .",
  "git status; rm x",
  "git status;rm x",
  "git status && rm x",
  "git status & rm x",
  "git status | sh",
  "git status > .bashrc",
  "git diff < /dev/null",
  "git status $(rm x)",
  "git status `rm x`",
  "git status $x",
  "git diff <(rm x)",
  "git log *(e:'rm x':)",
  "git status\nrm x",
  "git status\rrm x",
  "git status\u2028rm x",
  "git\tstatus",
  "git\u00a0status",
  "git status\u00a0x",
  "git -c core.pager=x status",
  "git --exec-path=. status",
  "git -C .. status",
  "GIT_DIR=x git status",
  "./git status",
  "'git' status",
  "git sta\\tus",
  "git statusx",
  "git constructor",
  "constructor name",
  "__proto__ status",
  "env git status",
  "npm run",
  "npm run --script-shell=x build",
  "npm --prefix .. test",
  "npm run 'a b'",
  "npm install",
  "npx test",
  "go run .",
  "cargo run",
  "git log --format=x --output=.bashrc",
  "git log --format=x --out''put=.bashrc",
  "git log --format=x --out\\put .bashrc",
  "git log --format=x {--out,}put=.bashrc",
  "git diff -{-output=.bashrc,x}",
  "git log --format=x */.bashrc",
  "git log --format=x -[-]output*",
  "go build -toolexec 'rm -rf' .",
  "go test -exec=rm ./...",
  "",
])("%j can be allowed only as it stands", command => {
  expect(knownSubcommand(command)).toBeUndefined()
  const { keys, name } = allowanceFor(call(command), "/a")
  expect(name).toBe("Allow this command in this chat")
  expect(keys).not.toEqual(allowanceFor(call(`${command} `), "/a").keys)
})

test("a command is allowed for its folder alone", () => {
  const keys = (cwd?: string, folder = "/a") => allowanceFor(call("git status -s", cwd), folder).keys
  expect(keys()).toEqual(allowanceFor(call("git status"), "/a").keys)
  expect(keys("b")).toEqual(keys("/a/b"))
  expect(keys("..")).not.toEqual(keys())
  expect(keys()).not.toEqual(keys(undefined, "/b"))
})

test("no line of a command can pass for the folder that it runs in", () => {
  const title = (command: string, cwd?: string) => exec.title({ command, cwd })
  expect(title("rm -rf .")).toBe("rm -rf .")
  expect(title("rm -rf .", "b")).toBe("rm -rf .\n(in b)")
  expect(title("rm -rf .\n(in /tmp/x)")).toBe("rm -rf .\n(in /tmp/x)\n(in .)")
})

const home = mkdtempSync(join(tmpdir(), "allowance-"))
afterAll(() => rmSync(home, { recursive: true }))

test("files are allowed with the others directly in their folder, by where they really are", () => {
  mkdirSync(join(home, "notes", ".git"), { recursive: true })
  symlinkSync(join(home, ".bashrc"), join(home, "notes", "link"))
  symlinkSync(join(home, "notes", ".git"), join(home, "notes", "harmless"))
  const keys = (...names: string[]) => allowanceForFiles(names.map(name => join(home, "notes", name)))?.keys
  expect(keys("a.txt")).toEqual(keys("b.txt"))
  expect(keys("a.txt", "b.txt")).toEqual(keys("a.txt"))
  expect(keys("sub/a.txt")).not.toEqual(keys("a.txt"))
  expect(keys("a.txt", "sub/a.txt")).toHaveLength(2)
  for (const asked of [".env", "link", ".git", ".git/config", ".GIT/config", "harmless/config", "../.git"])
    expect(keys("a.txt", asked)).toBeUndefined()
  expect(keys("config", "hooks/use-it.ts", "HEAD.md")).toBeDefined()
  writeFileSync(join(home, "notes", "HEAD"), "")
  for (const ofRepository of ["HEAD", "config", "hooks/pre-commit"])
    expect(keys("a.txt", ofRepository)).toBeUndefined()
  expect(allowanceForFiles([join(homedir(), "notes", "a.txt")])?.name).toBe(
    "Allow writing in ~/notes in this chat",
  )
})
