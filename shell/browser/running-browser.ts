import { homedir } from "node:os"
import { join } from "node:path"
import { userDataFolder } from "../app/folders.ts"
import { preferredLanguages, systemLocale } from "../app/languages.ts"
import { isDark } from "../page/is-dark.ts"
import { proxyAtStart } from "../session/page-proxy.ts"
import { readPersistedState } from "../window/persisted-state.ts"
import { Browser, type BrowserCommand } from "./browser.ts"
import { hasDisplay } from "./display.ts"
import { darkEnvironment, utf8Environment } from "./environment.ts"
import { findBrowser } from "./find-browser.ts"
import { browserFlags, windowFlags } from "./flags.ts"
import { browserPidOf, endOldBrowser, prepareProfile } from "./profile.ts"
import { profileFolder } from "./profile-folder.ts"
import { switches } from "./switches.ts"

const missingBrowser =
  "Tessro's window needs Chromium or Chrome, and neither was found. Install one, or set TESSRO_BROWSER to its path."

let running: Promise<Browser> | undefined

/** Returns the application's browser process, or undefined if none was started. */
export const runningBrowser = (): Promise<Browser> | undefined => running

/** Returns the application's browser process. Starts one if none is running. */
export async function getBrowser(): Promise<Browser> {
  running ??= start()
  const started = running
  const browser = await started.catch(error => {
    running = undefined
    throw error
  })
  if (!browser.isEnding) return browser
  await browser.ended
  if (running === started) running = undefined
  return getBrowser()
}

async function start(): Promise<Browser> {
  const program = findBrowser(process.env)
  if (!program) throw new Error(missingBrowser)
  const profile = profileFolder(program, userDataFolder(), homedir())
  if (browserPidOf(profile)) await endOldBrowser(profile)
  const { background } = readPersistedState()
  prepareProfile(profile, isDark(background))

  const headless = !hasDisplay(process.env)
  if (headless) console.warn("There is no display: Tessro runs without a visible window.")
  const window = { profile, isRoot: process.getuid?.() === 0 }
  const proxy = proxyAtStart()
  const command: BrowserCommand = {
    program,
    profile,
    browserFlags: startPage => [
      ...proxy.flags,
      // At the first start, the page takes its language from this list. The browser itself may only know English.
      `--accept-lang=${preferredLanguages(process.env, systemLocale()).join(",")}`,
      ...browserFlags({ ...window, startPage, headless, switches }),
    ],
    windowFlags: startPage => windowFlags({ ...window, startPage }),
    headless,
    env: {
      ...utf8Environment(isDark(background) ? darkEnvironment(process.env) : process.env),
      // Memory dumps of crashed pages would otherwise be among the reports of the user's own browser, which may send
      // them to its maker.
      BREAKPAD_DUMP_LOCATION: join(profile, "Crash Reports"),
    },
  }
  const browser = new Browser(command, background)
  proxy.startedWith(browser)
  return browser
}
