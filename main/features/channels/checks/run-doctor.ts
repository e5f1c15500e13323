import { once } from "node:events"
import { text } from "node:stream/consumers"
import { startGatewayCommand } from "../../../gateway/process/gateway-command.ts"
import { forceKillProcessTree } from "../../../gateway/process/stop-process-tree.ts"

const patienceMs = 30_000

/** What the gateway says of its configuration. When it can't start with that, this fails with the same text. */
export async function runDoctor(): Promise<string> {
  const child = await startGatewayCommand(["doctor"])
  const output = Promise.all([child.stdout, child.stderr].map(stream => (stream ? text(stream) : "")))
  // Of a process that couldn't start there is none.
  output.catch(() => {})
  const timer = setTimeout(() => forceKillProcessTree(child), patienceMs)
  try {
    const [code] = await once(child, "exit")
    const said = (await output).join("")
    if (code !== 0) throw new Error(said.trim() || `The gateway's doctor ended with code ${code}`)
    return said
  } finally {
    clearTimeout(timer)
  }
}
