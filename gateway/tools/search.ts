import { Worker } from "node:worker_threads"
import { z } from "zod"
import { unresponsiveDrivesBelow } from "../core/files/network-drives.ts"
import { resolvePath } from "./paths.ts"
import { defineTool } from "./tool.ts"

export const search = defineTool({
  name: "search",
  description:
    "Searches the lines of all text files below a folder, or of one file, for a regular expression; (?i) in " +
    'front ignores case. `glob` limits it to files such as "**/*.ts". Leaves out node_modules, binary ' +
    "files and what git ignores, unless `path` names such a folder.",
  input: z.object({ pattern: z.string().min(1), path: z.string().optional(), glob: z.string().optional() }),
  kind: "search",
  title: input => input.pattern,
  paths: input => [input.path ?? "."],
  async run({ pattern, path = ".", glob }, { cwd, signal }) {
    const root = resolvePath(path, cwd)
    const unresponsiveDrives = await unresponsiveDrivesBelow(root)
    return await inWorker({ pattern, glob, root, cwd, unresponsiveDrives }, signal)
  },
})

/** Searches in a thread of its own: a regular expression can take for ever, and the gateway has to stay responsive. */
function inWorker(task: object, signal: AbortSignal): Promise<string> {
  return new Promise<string>((resolve, reject) => {
    const worker = new Worker(new URL("./search-worker.ts", import.meta.url), { workerData: task })
    const stop = (reason: string) => {
      reject(new Error(reason))
      worker.terminate().catch(() => {})
    }
    const timer = setTimeout(stop, 60_000, "The search took too long. Search a smaller folder.")
    const onAbort = () => stop("Stopped by the user")
    signal.addEventListener("abort", onAbort, { once: true })
    worker.once("message", resolve)
    worker.once("error", reject)
    worker.once("exit", () => {
      clearTimeout(timer)
      signal.removeEventListener("abort", onAbort)
      reject(new Error("The search ended without an answer"))
    })
  })
}
