import { globSync } from "node:fs"
import { buildPage } from "./build-page.ts"
import { runCommand } from "./command-error.ts"
import { installBrowser } from "./install-browser.ts"
import { inProject } from "./project.ts"
import { useTestFolder } from "./test-folder.ts"

interface Measurement {
  name: string
  run(): Promise<string>
}

const wanted = process.argv.slice(2)

await runCommand(async () => {
  installBrowser()
  useTestFolder()
  await buildPage()
})
for (const file of globSync("*.ts", { cwd: inProject("bench") }).sort()) {
  if (wanted.length && !wanted.some(word => file.includes(word))) continue
  try {
    const { name, run } = (await import(inProject("bench", file))) as Measurement
    // Comes before the measurement, which can take minutes.
    console.log(name)
    console.log(`  ${(await run()).replaceAll("\n", "\n  ")}`)
  } catch (error) {
    console.log(`${file}: ${error instanceof Error ? error.stack : error}`)
  }
}
// Exits with 0 even if a measurement has failed, since it is no test.
process.exit(0)
