import { fork } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { endOldBrowser } from "../shell/browser/profile.ts"
import { connectToWindow } from "./connect-to-window.ts"
import type { ShellParts } from "./shell-main.ts"

const { NODE_OPTIONS: _, ...env } = process.env

export interface RunningShell {
  home: string
  page: Page
  /** Runs a function in the application's main process. It is sent as text, so it can only use its arguments. */
  run<Argument, Answer>(
    task: (parts: ShellParts, argument: Argument) => Answer,
    argument?: Argument,
  ): Promise<Awaited<Answer>>
  /** Ends the process, however it was left, and removes its home. */
  end(): Promise<void>
}

/** Starts the real shell with its own window, profile and home folder. */
export async function startShell(): Promise<RunningShell> {
  const home = mkdtempSync(join(tmpdir(), "tessro-shell-"))
  const userData = join(home, "data")
  const child = fork(join(import.meta.dirname, "shell-main.ts"), {
    env: {
      ...env,
      HOME: home,
      // A locale that is installed nowhere: file names must work without it.
      LANG: "en_XX.UTF-8",
      TESSRO_USER_DATA_DIR: userData,
    },
    execArgv: [],
    serialization: "advanced",
  })
  const ended = once(child, "exit").then(([code]) => [
    { error: `The application has ended with code ${code}.` },
  ])
  const nextResult = async () => {
    const [message] = await Promise.race([once(child, "message"), ended])
    if (message.error) throw new Error(message.error)
    return message.value
  }
  await nextResult()
  const { browser, page } = await connectToWindow(userData)
  return {
    home,
    page,
    run(task, argument) {
      const result = nextResult()
      child.send({ code: task.toString(), argument })
      return result
    },
    async end() {
      await browser.close().catch(() => {})
      if (child.exitCode === null && child.signalCode === null) {
        const exit = once(child, "exit")
        child.kill("SIGKILL")
        await exit
      }
      // The browser ends a moment later, and would write into the folder again.
      await endOldBrowser(join(userData, "browser"))
      rmSync(home, { recursive: true, force: true, maxRetries: 50 })
    },
  }
}
