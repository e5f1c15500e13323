import { once } from "node:events"
import { existsSync } from "node:fs"
import { StringDecoder } from "node:string_decoder"
import { z } from "zod"
import { commandEnvironment } from "./command-environment.ts"
import { cutMiddle } from "./cut-middle.ts"
import { collectOutput } from "./long-output.ts"
import { resolvePath } from "./paths.ts"
import { endGroup, startGroup } from "./process-groups.ts"
import { defineTool, type ToolContext, type ToolResult } from "./tool.ts"

const shown = 16 * 1024
const showEvery = 200
/** For what a command has to tidy up: servers that a test runner started, containers. Nobody else would end them. */
const patienceMs = 5000
/** Nobody waits that long: 4 s after a stop the application takes the agents' process for hung, and ends it for all. */
const waitForEndMs = 1000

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
    const environment = commandEnvironment(context)
    await Promise.race([environment, once(context.signal, "abort")])
    if (context.signal.aborted) throw new Error("Stopped by the user")
    return await runCommand(command, { cwd: folder, env: await environment }, timeoutSeconds * 1000, context)
  },
})

/**
 * Web pages come in other encodings, and a PDF behind any address: without a word the model guesses names, and what it
 * can't read fills its window.
 */
function tellLost(text: string): string {
  const lost = text.split("\uFFFD").length - 1
  if (!lost) return text
  const tellsNothing = lost > text.length / 10 || text.startsWith("%PDF-")
  const shown = tellsNothing ? cutMiddle(text, 1000) : text
  return `[Letters that show as � are lost: this is no UTF-8. Save it to a file, and read tells how to get its words.]\n${shown}`
}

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

    const stop = () => {
      if (child.pid) endGroup(child.pid, patienceMs).catch(() => {})
      setTimeout(finish, waitForEndMs, null)
    }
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
    const finish = (code: number | null, signal?: NodeJS.Signals | null) => {
      if (settled) return
      settle()
      const how = timedOut
        ? `Ended after ${timeout / 1000} s, its time was up: timeoutSeconds gives it more`
        : context.signal.aborted
          ? "Stopped by the user"
          : `Exit code: ${code ?? signal}`
      const text = output.result().trimEnd()
      resolve({
        content: [{ type: "text", text: text ? `${how}\n${tellLost(text)}` : how }],
        isError: code !== 0,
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
