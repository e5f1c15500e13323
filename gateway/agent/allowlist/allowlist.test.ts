import { execFileSync, spawnSync } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { homedir, tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test, vi } from "vitest"
import { exec } from "../../tools/exec.ts"
import { permissionForCall, permissionForFiles } from "./allowlist.ts"
import { isAutoRunFile } from "./auto-run-files.ts"
import { commandPrefixes } from "./command-prefix.ts"
import { countPackageWrites } from "./package-scripts.ts"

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
  ["git commit -m 'Ask (once); then rest'", "git commit"],
  ["git diff --stat HEAD~2 -- src/a.ts", "git diff"],
  ["git diff HEAD@{1} -- src/*.ts", "git diff"],
  ["git add *", "git add"],
  ["git show --stat HEAD~1 | head -50", "git show"],
  ["git status | grep -f .env x", "git status"],
  ["npm test -- one-file 2>&1 | tail -n 20", "npm test"],
  ["python -m pytest -q tests/test_a.py::test_b -k c 2>&1 | tail -30", "python -m pytest"],
  [".venv/bin/python -m pytest -k 'not slow'", ".venv/bin/python -m pytest"],
  ["uv run pytest -x", "uv run pytest"],
  ["../env/bin/python manage.py test shop.tests -v 2", "../env/bin/python manage.py test"],
  [`npm test 2>&1 | grep -A 2 -iE "error|fail" | head -c 3000`, "npm test"],
  ["npm run build:page -- --watch", "npm run build:page"],
  ['npm run build 2>&1 | tail -20; echo "exit: $?"', "npm run build"],
  ["npm test", "npm test"],
  ["npm test one-file", "npm test"],
  ["npm test -- one-file --watch", "npm test"],
  ["npm test -- /a/one-file", "npm test"],
  ['npm test "one file"', "npm test"],
  ["npm run build", "npm run build"],
  ["npm run build --workspace=a", "npm run build --workspace=a"],
  ["npm run build --workspace=a -- --watch", "npm run build --workspace=a"],
  ["pnpm test a", "pnpm test"],
  ["pnpm test -C a", "pnpm test -C a"],
  ["pnpm run x y -- --z", "pnpm run x"],
  ["yarn test x --y", "yarn test"],
  ["make -j8 2>&1 | tail", "make"],
  ["make -s -j 8 test", "make test"],
  ["cargo build --release", "cargo build"],
  ["cargo test parse-order -- --nocapture", "cargo test"],
  ["go test -run Exec ./tool-exec ./...", "go test"],
  ["./gradlew :core:test --tests shop.OrderTest --info 2>&1 | tail -40", "./gradlew"],
  ["./gradlew clean assembleDebug -x lint", "./gradlew"],
  ["./gradlew test --tests '*OrderTest.total*'", "./gradlew"],
  ["mvn -q -Dtest=OrderTest#total test", "mvn"],
])("the permission for %s covers %s", (command, known) =>
  expect(commandPrefixes(command, "/a")).toEqual([known]),
)

test.each([
  "npm test --prefix /other",
  "npm test --script-shell=/any/program",
  "npm test -C /other",
  "npm test a --prefix /other",
  "npm test '--prefix' /other",
  "npm test \\--prefix /other",
  "npm test --pre\\fix /other",
  "npm test {--prefix,/other}",
  "npm test [-]-prefix*",
  'npm test "a -- b" --prefix /other',
  "npm test a\\ -- b --prefix /other",
  "npm test --prefix /other -- a",
  "pnpm test --dir /other",
  "pnpm test --dir other",
])("permission for the plain test command doesn't cover %s", command => {
  const [asked, tests] = [command, command.slice(0, command.indexOf(" test") + 5)].map(text =>
    commandPrefixes(text, "/a"),
  )
  expect(asked).not.toEqual(tests)
})

test.each([
  "git push",
  "rm -rf .",
  "git status; rm x",
  "git status;rm x",
  "git status && rm x",
  "git status | cd .. && git status",
  "git status & rm x",
  "git status | sh",
  "echo y | npm run reset",
  "git status | sort -o .env",
  `git log "a' | grep 'b"; rm x #'`,
  "git blame --output=.bashrc a",
  "pytest -p other",
  "pytest ../other",
  "pytest @file",
  "./pytest a",
  "python manage.py flush",
  "pytest --junitxml=.bashrc",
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
  "'git status' -s",
  "git statusx",
  "git constructor",
  "constructor name",
  "__proto__ status",
  "env git status",
  "npm run",
  "npm run --script-shell=x build",
  "npm --prefix .. test",
  "npm run 'a b'",
  'npm test -t "a, git push"',
  "npm test '$(rm x)'",
  "npm run env",
  "npm run restart -- --prefix /other",
  "yarn test --use-yarnrc a.txt",
  "npm run build -- --outDir ../other --emptyOutDir",
  "npm run build -- --outDir={/,x}other",
  "npm run clean ~/other",
  "npm run clean /a/../other",
  "npm test $?$(rm x)",
  "pnpm run x --dir ../other",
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
  "make SHELL=./a test",
  "make -f a",
  "cargo test --config x",
  "cargo build --manifest-path=../Cargo.toml",
  "cargo build -qC../other",
  "cargo build --target-dir ../other",
  "cargo test -- --logfile=/other",
  "go build -toolexec 'rm -rf' .",
  "go build -o .bashrc .",
  'go build "-ldflags=-extld=rm" .',
  "go build -gcflags=-o=.bashrc .",
  "go build -debug-trace=.bashrc .",
  "go build -pkgdir=../other .",
  "go build -mod=mod -modfile=../other.mod .",
  "go test -exec=rm ./...",
  "go test --vettool rm ./...",
  "go test -C .. ./...",
  "go test -coverprofile=../other .",
  "./gradlew test publish",
  // A file can be called `publish`.
  "./gradlew p*",
  "./gradlew -Iother:test",
  "./gradlew -p ../other test",
  "mvn deploy",
  "mvn -f ../other test",
  "mvn -Dmaven.ext.class.path=a.jar test",
  "",
])("%j is allowed only with exactly this text", command => {
  expect(commandPrefixes(command, "/a")).toEqual([])
  const { keys, label } = permissionForCall(call(command), "/a")
  expect(label).toBe("Allow this command in this chat")
  expect(keys).not.toEqual(permissionForCall(call(`${command} `), "/a").keys)
})

test("commands that stand together need the permission of each", () => {
  const permission = (command: string) => permissionForCall(call(command), "/a")
  expect(permission("ls; git add -A && git commit -m b && git add c")).toEqual({
    keys: ["git add", "git commit"].flatMap(command => permission(command).keys),
    label: "Allow git add, git commit in this chat",
  })
})

test("permission for a command applies only to its working directory", () => {
  const keys = (cwd?: string, folder = "/a") => permissionForCall(call("git status -s", cwd), folder).keys
  expect(keys()).toEqual(permissionForCall(call("git status"), "/a").keys)
  expect(keys("b")).toEqual(keys("/a/b"))
  expect(keys("..")).not.toEqual(keys())
  expect(keys()).not.toEqual(keys(undefined, "/b"))
})

test("a command after a leading cd has the permission of the folder to which it leads", () => {
  const keys = (command: string, folder = "/a") => permissionForCall(call(command), folder).keys
  expect(keys("cd /a && git status -s")).toEqual(keys("git status"))
  expect(keys("cd b && rm x")).toEqual(keys("rm x", "/a/b"))
  expect(keys('cd "/Über uns/b" && git status')).toEqual(keys("git status", "/Über uns/b"))
  for (const command of [
    "git status cd /a && rm x",
    "cd - && git status",
    "cd /b; git status",
    'cd "$b" && ls',
  ])
    expect(keys(command)).toEqual([JSON.stringify(["/a", "same text", command])])
  expect(keys("cd /a;x && git status", "/a;x")).not.toEqual(keys("git status", "/a;x"))
})

test("permission for a command stays valid if more or less of its output is read", () => {
  const keys = (command: string) => permissionForCall(call(command), "/a").keys
  expect(keys("latexmk -pdf a.tex 2>&1 | tail -40")).toEqual(keys("latexmk -pdf a.tex"))
  expect(keys("latexmk -pdf a.tex | tee b")).not.toEqual(keys("latexmk -pdf a.tex"))
  expect(keys("rm a\\ 2>&1")).not.toEqual(keys("rm a\\ | tail"))
  // The first one runs the script.
  expect(keys("sh <<./x\necho 1\n./x | tail")).not.toEqual(keys("sh <<./x\necho 1\n./x"))
})

test("a command's text can't fake the working directory in its question", () => {
  const title = (command: string, cwd?: string) => exec.title({ command, cwd })
  expect(title("rm -rf .")).toBe("rm -rf .")
  expect(title("rm -rf .", "b")).toBe("rm -rf .\n(in b)")
  for (const cwd of [undefined, ""])
    expect(title("rm -rf .\n(in /tmp/x)", cwd)).toBe("rm -rf .\n(in /tmp/x)\n(in .)")
})

const home = mkdtempSync(join(tmpdir(), "allowance-"))
afterAll(() => rmSync(home, { recursive: true }))

test("changing a package's scripts ends the permission for commands that run them", () => {
  const project = join(home, "project")
  const write = (folder: string, content: object) => {
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, "package.json"), JSON.stringify(content))
  }
  const keys = (command: string) => permissionForCall(call(command, "src"), project).keys
  /** Returns the commands for which the user is asked again after a change. */
  const askedAfter = (change: () => void) => {
    const commands = ["npm test", "yarn run test", "npm test --workspace=a", "git commit"]
    const before = commands.map(command => keys(command).join())
    change()
    return commands.filter((command, index) => keys(command).join() !== before[index])
  }
  write(project, { scripts: { test: "vitest" } })
  mkdirSync(join(project, ".git"))
  const scripts = { test: "vitest", build: "x" }
  const usual = ["npm test", "yarn run test"]
  // A script or a git hook can start any other script.
  expect(askedAfter(() => write(project, { scripts }))).toEqual([...usual, "git commit"])
  expect(askedAfter(() => write(project, { scripts, "lint-staged": { "*": "x" } }))).toEqual(["git commit"])
  expect(askedAfter(() => write(project, { scripts, "lint-staged": { "*": "x" }, version: "2" }))).toEqual([])
  for (const hooks of [{ husky: { hooks: { "pre-commit": "x" } } }, { gitHooks: { "pre-commit": "x" } }])
    expect(askedAfter(() => write(project, { scripts, ...hooks }))).toEqual(["git commit"])
  expect(askedAfter(() => write(project, { scripts: { ...scripts, pretest: "x" } }))).toEqual([
    ...usual,
    "git commit",
  ])
  expect(askedAfter(() => write(join(project, "src"), {}))).toEqual(usual)
  // With `--workspace`, the command can run the script of any package.
  const elsewhere = [join(project, "a", "package.json")]
  expect(askedAfter(() => countPackageWrites(elsewhere))).toEqual(["npm test --workspace=a"])
  writeFileSync(join(project, "src", "package.json"), "{")
  expect(keys("npm test")).toHaveLength(1)
})

test("permission to write outside the chat's folder covers one folder, but no hidden files", () => {
  mkdirSync(join(home, "notes"))
  symlinkSync(join(home, ".bashrc"), join(home, "notes", "link"))
  const allow = (...paths: string[]) => permissionForFiles(paths, "/elsewhere")
  const keys = (...names: string[]) => allow(...names.map(name => join(home, "notes", name)))?.keys
  expect(keys("a.txt")).toEqual(keys("b.txt"))
  expect(keys("a.txt", "b.txt")).toEqual(keys("a.txt"))
  expect(keys("sub/a.txt")).not.toEqual(keys("a.txt"))
  expect(keys("a.txt", "sub/a.txt")).toHaveLength(2)
  for (const asked of [".env", "link"]) expect(keys("a.txt", asked)).toBeUndefined()
  expect(allow(join(homedir(), "notes", "a.txt"))?.label).toBe("Allow writing in ~/notes in this chat")
})

const found = async (folder: string, names: string[]) => {
  const answers = await Promise.all(names.map(name => isAutoRunFile(join(folder, name), folder)))
  return names.filter((_, index) => answers[index])
}

test("isAutoRunFile finds the files that git or npm run automatically, by name or location", async () => {
  const project = join(home, "repository")
  mkdirSync(join(project, ".git"), { recursive: true })
  symlinkSync(join(project, ".git"), join(project, "harmless"))
  const own = [
    ".git",
    ".git/config",
    ".GIT/config",
    "harmless/config",
    "HEAD",
    ".husky/pre-commit",
    ".huskyrc.json",
    ".yarn/releases/yarn-4.0.0.cjs",
    "a/.npmrc",
    "pnpm-workspace.yaml",
    ".pnpmfile.cjs",
    ".pre-commit-config.yaml",
    ".config/lefthook-local.yml",
    ".ssh/authorized_keys",
    "lint-staged.config.js",
    // A repository's settings can include this file.
    ".gitconfig",
  ]
  const free = ["config", "hooks/pre-commit", "HEAD.md", ".env", "lefthook/a.yml"]
  expect(await found(project, [...own, ...free])).toEqual(own)
  writeFileSync(join(project, "HEAD"), "")
  expect(await found(project, free)).toEqual(["config", "hooks/pre-commit"])
})

const hasGit = spawnSync("git", ["--version"]).status === 0

test.runIf(hasGit)("isAutoRunFile finds git hooks in the folder that core.hooksPath sets", async () => {
  const project = join(home, "with-hooks")
  execFileSync("git", ["init", "-q", project])
  // Must not be run: somebody else may have made the repository.
  writeFileSync(join(project, "git"), "#!/bin/sh\n", { mode: 0o755 })
  vi.stubEnv("PATH", `.:${process.env.PATH}`)
  const files = ["tools/hooks/pre-commit", "tools/a.ts"]
  expect(await found(project, files)).toEqual([])
  execFileSync("git", ["-C", project, "config", "core.hooksPath", "tools/hooks"])
  expect(await found(project, files)).toEqual(["tools/hooks/pre-commit"])
})
