import type { Readable } from "node:stream"
import type { BrowserCommand } from "./browser.ts"

const maxOutputLength = 4000

/**
 * Returns a function that returns the end of the browser's error output: there, the browser says why it can't start.
 */
export function followErrorOutput(output: Readable): () => string {
  let errorOutput = ""
  output.setEncoding("utf8").on("data", (piece: string) => {
    errorOutput = (errorOutput + piece).slice(-maxOutputLength)
  })
  output.on("error", () => {})
  return () => errorOutput.trim()
}

const sandboxAdvice =
  " This system denies it its sandbox. Install Chrome or Chromium as a package (on Debian with chromium-sandbox)."

const otherBrowser =
  "; or set TESSRO_BROWSER to the path of another Chromium or Chrome, which has its own policies."

const policyAdvice = ` An administrator's policy forbids Tessro to speak to it. RemoteDebuggingAllowed and DeveloperToolsAvailability have to allow it${otherBrowser}`

/** Returns advice if a policy forbids the page's URL, otherwise "". */
export const addressAdvice = (reason: string) =>
  reason.includes("BLOCKED_BY_ADMINISTRATOR")
    ? `. An administrator's policy forbids it. URLAllowlist has to have this address${otherBrowser}`
    : ""

/**
 * Whether a policy forbids the shell to control the browser. The browser says so in its error output or, if only its
 * pages are protected, in its response to a command.
 */
export const isForbidden = (errorOutput: string) =>
  /debugging is disallowed|attachToTarget\): Not allowed/.test(errorOutput)

/** The message is for the user. The stack, which only the log shows, also has the browser's error output. */
export function startFailure({ program, profile }: BrowserCommand, errorOutput: string): Error {
  // A sandboxed browser can't use its profile or the shell's pipe. Its message then names the lock file or the pipe.
  const isSandboxed = /SingletonLock|debugging pipe/.test(errorOutput)
  // In a container, and on Ubuntu if the browser wasn't installed from a package.
  const lacksSandbox = errorOutput.includes("No usable sandbox")
  const advice = ` It can't use ${profile}, or can't be spoken to, as a Snap, as a Flatpak or in Firejail. Install Chromium or Chrome as an ordinary package, or set TESSRO_BROWSER to its path, such as /usr/bin/chromium.`
  const error = new Error(
    `The browser ended before its window was open (${program}).${isSandboxed ? advice : ""}${lacksSandbox ? sandboxAdvice : ""}${isForbidden(errorOutput) ? policyAdvice : ""}`,
  )
  error.stack += `\nThe browser's message:\n${errorOutput || "none"}`
  return error
}
