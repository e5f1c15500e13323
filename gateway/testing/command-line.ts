import { spawn } from "node:child_process"
import { once } from "node:events"
import { fileURLToPath } from "node:url"

export const entry = fileURLToPath(new URL("../brantlix.mjs", import.meta.url))

/** Runs the program to its end, with a home folder of its own. */
export async function runCommand(home: string, ...args: string[]) {
  const env = { ...process.env, HOME: home, BRANTLIX_TEST_CONTROL: `${home}/control.json` }
  const child = spawn(process.execPath, [entry, ...args], { env })
  let stdout = ""
  let stderr = ""
  child.stdout.on("data", chunk => {
    stdout += chunk
  })
  child.stderr.on("data", chunk => {
    stderr += chunk
  })
  const [code] = await once(child, "close")
  return { code: code as number, stdout, stderr }
}
