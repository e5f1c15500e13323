import { spawn } from "node:child_process"
import { homedir } from "node:os"
import { parse } from "node:path"
import { endWithApplication } from "../../gateway/process/live-children.ts"
import { killTreeNow } from "../../gateway/process/process-tree.ts"

interface RunOptions {
  env?: NodeJS.ProcessEnv
  /** Aborting it kills the program and all processes that it has started. */
  signal?: AbortSignal
  onOutput?(stream: "stdout" | "stderr", text: string): void
}

interface ProgramResult {
  /** Null if the program was killed. */
  code: number | null
  stdout: string
  stderr: string
}

/** Resolves when the program has ended, whatever its exit code is. Rejects if it can't be started. */
export function runProgram(
  program: string,
  args: string[],
  { env = process.env, signal, onOutput }: RunOptions = {},
): Promise<ProgramResult> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted()
    const child = spawn(program, args, {
      // Python and uv run code from the working directory, such as `pip.py` and `.venv/bin/python`. Started in a
      // terminal, Tessro can be in somebody else's folder. And a `.venv` in the home folder isn't the managed Python.
      cwd: parse(homedir()).root,
      env,
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
    })
    endWithApplication(child)
    const kill = () => child.pid && killTreeNow(child.pid)
    signal?.addEventListener("abort", kill)

    const output = { stdout: "", stderr: "" }
    for (const stream of ["stdout", "stderr"] as const) {
      child[stream].setEncoding("utf8").on("data", (text: string) => {
        output[stream] += text
        onOutput?.(stream, text)
      })
    }
    child.on("error", reject)
    child.on("close", code => {
      signal?.removeEventListener("abort", kill)
      resolve({ code, ...output })
    })
  })
}
