import { once } from "node:events"
import { commandEnvironment } from "./command-environment.ts"
import type { ToolContext } from "./tool.ts"

/**
 * Returns the environment for a command, or rejects as soon as the run is stopped: before the first command, the user's
 * shell files are read, which may take a while.
 */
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
