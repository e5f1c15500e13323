import type { Readable } from "node:stream"
import type { BrowserCommand } from "./browser.ts"

const enough = 4000

/** What the browser has written last to its error output: there it says why it can't start. */
export function followWords(output: Readable): () => string {
  let words = ""
  output.setEncoding("utf8").on("data", (piece: string) => {
    words = (words + piece).slice(-enough)
  })
  output.on("error", () => {})
  return () => words.trim()
}

const sandboxAdvice =
  " This system denies it its sandbox. Install Chrome or Chromium as a package (on Debian with chromium-sandbox)."

const otherBrowser =
  "; or set TESSRO_BROWSER to the path of another Chromium or Chrome, which has its own policies."

const policyAdvice = ` An administrator's policy forbids Tessro to speak to it. RemoteDebuggingAllowed and DeveloperToolsAvailability have to allow it${otherBrowser}`

/** What to do where a page's address is forbidden. */
export const addressAdvice = (reason: string) =>
  reason.includes("BLOCKED_BY_ADMINISTRATOR")
    ? `. An administrator's policy forbids it. URLAllowlist has to have this address${otherBrowser}`
    : ""

/** What it writes itself, and what it answers when only its pages are locked. */
export const isForbidden = (words: string) =>
  /debugging is disallowed|attachToTarget\): Not allowed/.test(words)

/** Its message is for the user; the log has its stack as well, and with it the browser's own words. */
export function startFailure({ program, profile }: BrowserCommand, words: string): Error {
  // So it complains where it may not write to the profile, or isn't given the pipe on which the shell speaks to it.
  const isShutIn = /SingletonLock|debugging pipe/.test(words)
  // In a container, and on Ubuntu with a browser that no package has installed.
  const isBare = words.includes("No usable sandbox")
  const advice = ` It can't use ${profile}, or can't be spoken to, as a Snap, as a Flatpak or in Firejail. Install Chromium or Chrome as an ordinary package, or set TESSRO_BROWSER to its path, such as /usr/bin/chromium.`
  const error = new Error(
    `The browser ended before its window was open (${program}).${isShutIn ? advice : ""}${isBare ? sandboxAdvice : ""}${isForbidden(words) ? policyAdvice : ""}`,
  )
  error.stack += `\nThe browser's own words:\n${words || "none"}`
  return error
}
