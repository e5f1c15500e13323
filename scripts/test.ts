import { spawnSync } from "node:child_process"
import { buildPage } from "./build-page.ts"
import { runCommand } from "./command-error.ts"
import { installBrowser } from "./install-browser.ts"
import { inProject, projectFolder } from "./project.ts"

type Check = [name: string, run: () => boolean]

const filters = process.argv.slice(2)
const tests: Check[] = [
  ["unit tests", () => vitest("unit")],
  ["page tests", () => vitest("page")],
  ["whole-application tests", () => vitest("application")],
]
const checks: Check[] = [
  [
    "types",
    () =>
      ["common", "renderer", "tests", "."].map(part => tool("typescript/bin/tsc", "-p", part)).every(Boolean),
  ],
  ["lint", () => tool("@biomejs/biome/bin/biome", "check", "--error-on-warnings", ".")],
]

await runCommand(() => {
  installBrowser()
  const results = (filters.length ? tests : [...checks, ...tests]).map(([name, run]) => {
    console.log(`\n— ${name}`)
    return { name, passed: run() }
  })
  console.log("")
  for (const { name, passed } of results) console.log(`${passed ? "passed" : "FAILED"}  ${name}`)
  process.exitCode = results.every(result => result.passed) ? 0 : 1
})

function vitest(project: "unit" | "page" | "application"): boolean {
  if (project === "application") {
    try {
      buildPage()
    } catch (error) {
      console.error(error instanceof Error ? error.message : error)
      return false
    }
  }
  return tool("vitest/vitest.mjs", "run", "--project", project, "--passWithNoTests", ...filters)
}

function tool(script: string, ...args: string[]): boolean {
  const result = spawnSync(process.execPath, [inProject("node_modules", script), ...args], {
    cwd: projectFolder,
    stdio: "inherit",
  })
  return result.status === 0
}
