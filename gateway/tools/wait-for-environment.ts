import { once } from "node:events"
import { commandEnvironment } from "./command-environment.ts"
import type { ToolContext } from "./tool.ts"

/** The shell's own files are read before the first command, and may take their time: a stop waits for nothing. */
export async function waitForEnvironment(context: ToolContext): Promise<NodeJS.ProcessEnv> {
  const settled = new AbortController()
  let isTold = false
  const telling = setTimeout(() => {
    isTold = true
    context.showOutput("Waiting for the shell's own files, such as ~/.bashrc …")
  }, 1000)
  const stopped = once(context.signal, "abort", { signal: settled.signal }).then(() => {
    throw new Error("Stopped by the user")
  })
  try {
    return await Promise.race([commandEnvironment(context), stopped])
  } finally {
    clearTimeout(telling)
    if (isTold) context.showOutput("")
    settled.abort()
  }
}
