import { join } from "node:path"
import { userDataFolder } from "../app/folders.ts"
import { Browser } from "./browser.ts"
import { findBrowser } from "./find-browser.ts"
import { browserFlags } from "./flags.ts"
import { outlastProfileUser, prepareProfile, profileUser } from "./profile.ts"
import { switches, windowClass } from "./switches.ts"
import { remembered } from "../window/remembered.ts"

let running: Promise<Browser> | undefined

export const runningBrowser = (): Promise<Browser> | undefined => running

/** The application's browser process; it is started when none runs. */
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
  if (!program) {
    throw new Error(
      "Tessro's window needs Chromium or Chrome, and neither was found. Install one, or set TESSRO_BROWSER to its path.",
    )
  }
  const profile = join(userDataFolder(), "browser")
  if (profileUser(profile)) await outlastProfileUser(profile)
  prepareProfile(profile)

  const headless = !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY
  if (headless) console.warn("There is no display: Tessro runs without a visible window.")
  const flags = (startPage: string) =>
    browserFlags({
      profile,
      startPage,
      headless,
      isRoot: process.getuid?.() === 0,
      windowClass: windowClass(),
      switches,
    })
  return new Browser({ program, flags, headless, env: process.env }, remembered().background)
}
