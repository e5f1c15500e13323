import { spawn } from "node:child_process"
import { statSync } from "node:fs"

/** The opener may stay in the foreground as long as the program that it started: no failure by then is success. */
const failureTime = 2000

const reasons: Record<number, string> = {
  2: "It does not exist.",
  3: "No program for it was found.",
}

/** Xfce runs the command that stands in such a file at once, and an agent can have written it. */
const startsProgram = (target: string) =>
  /^\/.*\.desktop$/is.test(target) && statSync(target, { throwIfNoEntry: false })?.isDirectory() === false

/** Opens an address or a path with the program that the desktop has for it. Rejects when there is none. */
export function openWithDesktop(target: string, opener = "xdg-open"): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => reject(new Error(`${target} could not be opened. ${reason}`))
    if (startsProgram(target)) return fail("It would start a program. Look at it in your file manager.")
    // It outlives the application.
    const child = spawn(opener, [target], { detached: true, stdio: "ignore" })
    child.unref()
    child.once("error", () => fail(`Is "${opener}" installed?`))
    child.once("exit", code => {
      if (code === 0) resolve()
      else fail(reasons[code ?? 0] ?? "The desktop's program for it reported an error.")
    })
    setTimeout(resolve, failureTime).unref()
  })
}
