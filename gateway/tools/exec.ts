import { existsSync } from "node:fs"
import { StringDecoder } from "node:string_decoder"
import { z } from "zod"
import { commandEnvironment } from "./command-environment.ts"
import { collectOutput } from "./long-output.ts"
import { resolvePath } from "./paths.ts"
import { endGroup, startGroup } from "./process-groups.ts"
import { defineTool, type ToolContext, type ToolResult } from "./tool.ts"

const shown = 16 * 1024
const showEvery = 200

/** A line of the command itself that reads like the folder below it. */
const namesFolder = /^\s*\(in /m

export const exec = defineTool({
  name: "exec",
  description:
    "Runs a command in the user's shell, waits for its end, and answers its exit code and its output. Of a long " +
    "output the middle is left out, and a file is named that holds all of it: search that instead of running the " +
    "command again, and leave out `| tail`. " +
    "It cannot ask anything: there is no standard input. It is ended after `timeoutSeconds` (600). Start what " +
    "runs on, such as a server, in the background: `command > file 2>&1 &`. It ends with Tessro.",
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
    return await runCommand(command, folder, timeoutSeconds * 1000, context)
  },
})

function runCommand(
  command: string,
  cwd: string,
  timeout: number,
  context: ToolContext,
): Promise<ToolResult> {
  return new Promise((resolve, reject) => {
    const child = startGroup(command, {
      cwd,
      env: commandEnvironment(context),
      stdio: ["ignore", "pipe", "pipe"],
    })
    const output = collectOutput()
    let timedOut = false
    let settled = false
    let showing: NodeJS.Timeout | undefined

    const collect = (stream: NodeJS.ReadableStream) => {
      const decoder = new StringDecoder("utf8")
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

    const stop = () => child.pid && endGroup(child.pid).catch(() => {})
    const timer = setTimeout(() => {
      timedOut = true
      stop()
    }, timeout)
    context.signal.addEventListener("abort", stop, { once: true })

    const settle = () => {
      settled = true
      clearTimeout(timer)
      clearTimeout(showing)
      context.signal.removeEventListener("abort", stop)
    }
    child.once("error", error => {
      settle()
      reject(error)
    })
    child.once("exit", (code, signal) => {
      const finish = () => {
        settle()
        const how = timedOut
          ? `Ended after ${timeout / 1000} s, its time was up: timeoutSeconds gives it more`
          : context.signal.aborted
            ? "Stopped by the user"
            : `Exit code: ${code ?? signal}`
        const text = output.result().trimEnd()
        resolve({
          content: [{ type: "text", text: text ? `${how}\n${text}` : how }],
          isError: code !== 0,
          details: { ...(code !== null && { exitCode: code }), cwd, output: text.slice(-shown) },
        })
      }
      // What the command left in the background may hold the output open for ever.
      const patience = setTimeout(finish, 300)
      child.once("close", () => {
        clearTimeout(patience)
        finish()
      })
    })
  })
}
