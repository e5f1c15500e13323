import { spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import { buildPage } from "./build-page.ts"
import { CommandError, runCommand } from "./command-error.ts"
import { installBrowser } from "./install-browser.ts"
import { inProject, projectFolder } from "./project.ts"
import { useTestFolder } from "./test-folder.ts"

type Check = [name: string, run: () => Promise<boolean>]

const vitest = "vitest/vitest.mjs"
const filters = process.argv.slice(2)
const tests = { unit: "unit tests", page: "page tests", application: "whole-application tests" }
/** Vitest calls them projects. */
type TestGroup = keyof typeof tests

const checks: Check[] = [
  [
    "types",
    async () => {
      const parts = ["common", "renderer", "tests", "."]
      return (await Promise.all(parts.map(part => tool("typescript/bin/tsc", "-p", part)))).every(Boolean)
    },
  ],
  ["lint", () => tool("@biomejs/biome/bin/biome", "check", "--error-on-warnings", ".")],
]

await runCommand(async () => {
  installBrowser()
  useTestFolder()
  const wanted = filters.length ? filteredGroups() : (Object.keys(tests) as TestGroup[])
  const testRuns = wanted.map((group): Check => [tests[group], () => runTests(group)])
  const results: { name: string; passed: boolean }[] = []
  for (const [name, run] of [...(filters.length ? [] : checks), ...testRuns]) {
    console.log(`\n— ${name}`)
    results.push({ name, passed: await run() })
  }
  console.log("")
  for (const { name, passed } of results) console.log(`${passed ? "passed" : "FAILED"}  ${name}`)
  process.exitCode = results.every(result => result.passed) ? 0 : 1
})

/** Returns the groups that have a test file for the filters. */
function filteredGroups(): TestGroup[] {
  const { stdout } = spawnSync(
    process.execPath,
    [inProject("node_modules", vitest), "list", "--filesOnly", ...filters, "--json"],
    { cwd: projectFolder, encoding: "utf8", stdio: ["ignore", "pipe", "inherit"] },
  )
  const files: { projectName: TestGroup }[] = JSON.parse(stdout || "[]")
  if (!files.length) throw new CommandError(`No test file has ${filters.join(" or ")} in its path.`)
  const found = new Set(files.map(({ projectName }) => projectName))
  return (Object.keys(tests) as TestGroup[]).filter(group => found.has(group))
}

async function runTests(group: TestGroup): Promise<boolean> {
  if (group === "application") {
    try {
      await buildPage()
    } catch (error) {
      console.error(error instanceof Error ? error.message : error)
      return false
    }
  }
  return tool(vitest, "run", "--project", group, ...filters)
}

async function tool(script: string, ...args: string[]): Promise<boolean> {
  const child = spawn(process.execPath, [inProject("node_modules", script), ...args], {
    cwd: projectFolder,
    stdio: "inherit",
  })
  const [code] = await once(child, "exit")
  return code === 0
}
