import { spawn } from "node:child_process"
import { statSync } from "node:fs"

/** Milliseconds. The opener may run as long as the program that it started: no failure by then is success. */
const failureTimeoutMs = 2000

const reasons: Record<number, string> = {
  2: "It does not exist.",
  3: "No program for it was found.",
}

/**
 * Whether the target is a `.desktop` file. Xfce immediately runs the command in there, and an agent can have written
 * it.
 */
const startsProgram = (target: string) =>
  /^\/.*\.desktop$/is.test(target) && statSync(target, { throwIfNoEntry: false })?.isDirectory() === false

/** Opens a URL or a path with the desktop's program for it. Rejects if there is none. */
export function openWithDesktop(target: string, opener = "xdg-open"): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => reject(new Error(`${target} could not be opened. ${reason}`))
    if (startsProgram(target)) return fail("It would start a program. Look at it in your file manager.")
    // The opened program may outlive the application, and even this version. What is run in an editor's terminal must not
    // fill Tessro's folder with its compile cache.
    const env = { ...process.env, NODE_COMPILE_CACHE: undefined }
    const child = spawn(opener, [target], { detached: true, stdio: "ignore", env })
    child.unref()
    child.once("error", () => fail(`Is "${opener}" installed?`))
    child.once("exit", code => {
      if (code === 0) resolve()
      else fail(reasons[code ?? 0] ?? "The desktop's program for it reported an error.")
    })
    setTimeout(resolve, failureTimeoutMs).unref()
  })
}
