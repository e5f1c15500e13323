import { spawn } from "node:child_process"
import { once } from "node:events"
import { fileURLToPath } from "node:url"

export const gatewayEntry = fileURLToPath(new URL("../brantlix.mjs", import.meta.url))

/** Runs a command of the gateway's command line, and waits for it to exit. */
export async function runCommand(home: string, ...args: string[]) {
  const env = { ...process.env, HOME: home, BRANTLIX_TEST_CONTROL: `${home}/control.json` }
  const child = spawn(process.execPath, [gatewayEntry, ...args], { env })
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
