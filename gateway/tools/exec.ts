import { existsSync } from "node:fs"
import { z } from "zod"
import { outputDecoder, withLostTextNote } from "./decode-output.ts"
import { collectOutput } from "./long-output.ts"
import { resolvePath } from "./paths.ts"
import { endGroup, startGroup } from "./process-groups.ts"
import { readingShell, runsUnasked } from "./reading-commands.ts"
import { filesShownBy } from "./seen-files.ts"
import { defineTool, type ToolContext, type ToolResult } from "./tool.ts"
import { waitForEnvironment } from "./wait-for-environment.ts"

const maxShownLength = 16 * 1024
const showIntervalMs = 200
/** Milliseconds. A command may need longer to tidy up, but the user who has stopped it wants to continue. */
const waitAfterStopMs = 300

/**
 * Returns a note for the model if the command has started something on another machine, in a container or as root,
 * which doesn't end with it. Finds `ssh host make` and `docker compose exec db psql`, but not `cat ~/.ssh/config`.
 */
function remoteNote(command: string): string {
  const [, how] = /(?<![\w.-])(ssh|pkexec|(?:docker(?:.compose)?|podman|kubectl) exec)\s/.exec(command) ?? []
  return how ? `. What it began by ${how} may still run` : ""
}

/**
 * Returns a note for the model if `sudo` couldn't ask for the password. In any language, its message advises the option
 * -S instead, which would take the password from the chat.
 */
const sudoNote = (output: string) =>
  /^sudo: .*(-S\b|terminal is required)/im.test(output)
    ? ". sudo cannot ask for the password, pkexec can: it begins in /root"
    : ""

/**
 * Outside a terminal, Python buffers what it prints until it ends: the user and the agent would see nothing of a long
 * script, also after its timeout, and nothing in the log of a server. The buffer stays on before `| head`, which closes
 * the pipe after a few lines: the next line would end the script in the middle of its work.
 */
const pythonOutput = (command: string) => (/\|&?\s*head\b/.test(command) ? {} : { PYTHONUNBUFFERED: "1" })

/**
 * Finds text that imitates the folder in the title: "(in /tmp)". Behind many spaces, it seems to have a line of its
 * own. The title then ends with "(in .)", so that the imitation isn't the last one.
 */
const fakeFolder = /\(in /

export const exec = defineTool({
  name: "exec",
  description:
    "Runs a shell command, and answers its exit code and output. Of a long output the middle is left " +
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
  // The user sees this title when asked for permission, and what a command does depends on its folder.
  title({ command, cwd }) {
    const shownFolder = cwd || (fakeFolder.test(command) ? "." : "")
    return shownFolder ? `${command}\n(in ${shownFolder})` : command
  },
  dangerous: true,
  async run({ command, cwd, timeoutSeconds = 600 }, context) {
    const folder = resolvePath(cwd ?? ".", context.cwd)
    if (!existsSync(folder)) throw new Error(`The folder ${folder} does not exist`)
    const shell = runsUnasked(command)
      ? readingShell()
      : { env: { ...(await waitForEnvironment(context)), ...pythonOutput(command) } }
    return await runCommand(command, { cwd: folder, ...shell }, timeoutSeconds * 1000, context)
  },
})

function runCommand(
  command: string,
  { cwd, env, shell, limits = "" }: { cwd: string; env: NodeJS.ProcessEnv; shell?: string; limits?: string },
  timeoutMs: number,
  context: ToolContext,
): Promise<ToolResult> {
  return new Promise((resolve, reject) => {
    const child = startGroup(limits + command, { cwd, env }, shell)
    const output = collectOutput()
    const decoders: ReturnType<typeof outputDecoder>[] = []
    let hasTimedOut = false
    let isSettled = false
    let showing: NodeJS.Timeout | undefined

    const collect = (stream: NodeJS.ReadableStream) => {
      const decoder = outputDecoder()
      decoders.push(decoder)
      stream.on("data", (bytes: Buffer) => {
        // The command has ended, but left something running in the background. Its output is read and dropped, or it
        // would block on a full pipe.
        if (isSettled) return
        output.add(decoder.write(bytes))
        showing ??= setTimeout(() => {
          showing = undefined
          context.showOutput(output.latest(maxShownLength))
        }, showIntervalMs)
      })
    }
    collect(child.stdout!)
    collect(child.stderr!)

    const endProcesses = async () => child.pid && endGroup(child.pid).catch(() => {})
    const stopForUser = () => {
      endProcesses()
      setTimeout(resolveResult, waitAfterStopMs, null)
    }
    const timer = setTimeout(async () => {
      hasTimedOut = true
      await endProcesses()
      // Resolves in any case: not even SIGKILL ends a process that waits for a network drive that is gone.
      setTimeout(resolveResult, waitAfterStopMs, null)
    }, timeoutMs)
    context.signal.addEventListener("abort", stopForUser, { once: true })

    const cleanUp = () => {
      isSettled = true
      clearTimeout(timer)
      clearTimeout(showing)
      context.signal.removeEventListener("abort", stopForUser)
    }
    const resolveResult = (code: number | null, signal?: NodeJS.Signals | null) => {
      if (isSettled) return
      cleanUp()
      const how = hasTimedOut
        ? `Ended after ${timeoutMs / 1000} s, its time was up: timeoutSeconds gives it more, but nobody answers what it asks${remoteNote(command)}`
        : context.signal.aborted
          ? `Stopped by the user${remoteNote(command)}`
          : `Exit code: ${code ?? signal}`
      for (const decoder of decoders) output.add(decoder.end())
      const text = withLostTextNote(output.result().trimEnd())
      // On another machine, or in a scheduled task, pkexec couldn't ask for the password either.
      const note = context.run.origin === "acp" && !remoteNote(command) ? sudoNote(text) : ""
      resolve({
        content: [{ type: "text", text: text ? `${how}${note}\n${text}` : how }],
        isError: hasTimedOut || context.signal.aborted || code !== 0,
        details: {
          ...(code !== null && { exitCode: code }),
          cwd,
          output: text.slice(-maxShownLength),
          // Not after a failure: its reason can be a network drive that doesn't respond, and would block the gateway.
          ...(code === 0 && { seen: filesShownBy(command, cwd, text) }),
        },
      })
    }
    child.once("error", error => {
      cleanUp()
      reject(error)
    })
    child.once("exit", (code, signal) => {
      // A process that the command has left in the background can keep the output open for ever. After the timeout,
      // what programs print while they tidy up counts, too: `endProcesses` waits for them.
      const closeTimer = hasTimedOut ? undefined : setTimeout(resolveResult, 300, code, signal)
      child.once("close", () => {
        clearTimeout(closeTimer)
        resolveResult(code, signal)
      })
    })
  })
}
