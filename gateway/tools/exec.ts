import { existsSync } from "node:fs"
import { z } from "zod"
import { outputDecoder, tellLost } from "./decode-output.ts"
import { collectOutput } from "./long-output.ts"
import { resolvePath } from "./paths.ts"
import { endGroup, startGroup } from "./process-groups.ts"
import { defineTool, type ToolContext, type ToolResult } from "./tool.ts"
import { waitForEnvironment } from "./wait-for-environment.ts"

const shown = 16 * 1024
const showEvery = 200
/** A command may tidy up for longer than that, but who stops it wants to go on. */
const waitAfterStopMs = 300

/** What runs at the other end of a connection, or in a container, doesn't end with the command that began it. */
function leavesRunning(command: string): string {
  const [, how] = /(?<![\w.-])(ssh|(?:docker(?:.compose)?|podman|kubectl) exec)\s/.exec(command) ?? []
  return how ? `. What it began by ${how} may still run there` : ""
}

/** A line of the command itself that reads like the folder below it. */
const namesFolder = /^\s*\(in /m

export const exec = defineTool({
  name: "exec",
  description:
    "Runs a command in the user's shell, and answers its exit code and output. Of a long output the middle is left " +
    "out, and a file is named that holds all of it: search that instead of running the command again, and leave out " +
    "`| tail`. It cannot ask anything, and is ended after `timeoutSeconds` (600). Start what runs on, such as a " +
    "server, in the background: `command > file 2>&1 &`. It ends with Tessro. So does any window, with the user's " +
    "unsaved words: open files, folders and addresses for the user with `xdg-open`, which keeps it.",
  input: z.object({
    command: z.string().min(1),
    cwd: z.string().optional(),
    timeoutSeconds: z.number().positive().max(86_400).optional(),
  }),
  kind: "execute",
  // What a command does depends on where it runs, and the user is asked with this text.
  title: ({ command, cwd = namesFolder.test(command) ? "." : "" }) =>
    cwd ? `${command}\n(in ${cwd})` : command,
  dangerous: true,
  async run({ command, cwd, timeoutSeconds = 600 }, context) {
    const folder = resolvePath(cwd ?? ".", context.cwd)
    if (!existsSync(folder)) throw new Error(`The folder ${folder} does not exist`)
    const env = await waitForEnvironment(context)
    return await runCommand(command, { cwd: folder, env }, timeoutSeconds * 1000, context)
  },
})

function runCommand(
  command: string,
  { cwd, env }: { cwd: string; env: NodeJS.ProcessEnv },
  timeout: number,
  context: ToolContext,
): Promise<ToolResult> {
  return new Promise((resolve, reject) => {
    const child = startGroup(command, {
      cwd,
      env,
      stdio: ["ignore", "pipe", "pipe"],
    })
    const output = collectOutput()
    const decoders: ReturnType<typeof outputDecoder>[] = []
    let timedOut = false
    let settled = false
    let showing: NodeJS.Timeout | undefined

    const collect = (stream: NodeJS.ReadableStream) => {
      const decoder = outputDecoder()
      decoders.push(decoder)
      stream.on("data", (bytes: Buffer) => {
        // Left in the background: its output is taken and dropped, or it would stop at a full pipe.
        if (settled) return
        output.add(decoder.write(bytes))
        showing ??= setTimeout(() => {
          showing = undefined
          context.showOutput(output.end(shown))
        }, showEvery)
      })
    }
    collect(child.stdout!)
    collect(child.stderr!)

    const end = async () => child.pid && endGroup(child.pid).catch(() => {})
    const stop = () => {
      end()
      setTimeout(finish, waitAfterStopMs, null)
    }
    const timer = setTimeout(async () => {
      timedOut = true
      await end()
      // Nothing ends what waits for a network drive that is gone.
      setTimeout(finish, waitAfterStopMs, null)
    }, timeout)
    context.signal.addEventListener("abort", stop, { once: true })

    const settle = () => {
      settled = true
      clearTimeout(timer)
      clearTimeout(showing)
      context.signal.removeEventListener("abort", stop)
    }
    const finish = (code: number | null, signal?: NodeJS.Signals | null) => {
      if (settled) return
      settle()
      const how = timedOut
        ? `Ended after ${timeout / 1000} s, its time was up: timeoutSeconds gives it more, but nobody answers what it asks${leavesRunning(command)}`
        : context.signal.aborted
          ? `Stopped by the user${leavesRunning(command)}`
          : `Exit code: ${code ?? signal}`
      for (const decoder of decoders) output.add(decoder.end())
      const text = tellLost(output.result().trimEnd())
      resolve({
        content: [{ type: "text", text: text ? `${how}\n${text}` : how }],
        isError: timedOut || context.signal.aborted || code !== 0,
        details: { ...(code !== null && { exitCode: code }), cwd, output: text.slice(-shown) },
      })
    }
    child.once("error", error => {
      settle()
      reject(error)
    })
    child.once("exit", (code, signal) => {
      // What the command left in the background may hold the output open for ever.
      const patience = setTimeout(finish, 300, code, signal)
      child.once("close", () => {
        clearTimeout(patience)
        finish(code, signal)
      })
    })
  })
}
