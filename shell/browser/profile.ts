import {
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { hostname } from "node:os"
import { dirname, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"

/** The browser's own lock files. It hangs silently if another machine or container has left one behind. */
const lockFiles = ["SingletonLock", "SingletonSocket", "SingletonCookie"]

/** The browser's name for the first window, from the beginning of `startPageUrl`. */
const firstWindow = "_text/html,"

/** Preferences that have no command line switch. */
const preferences = (isDark: boolean, { left = 10, top = 10 }: WindowPosition) => ({
  // Downloads ask where to save.
  download: { prompt_for_download: true },
  // The browser's list of downloads doesn't cover the page.
  download_bubble: { partial_view_enabled: false },
  // Hosts that a page only mentions aren't looked up in advance.
  net: { network_prediction_options: 2 },
  // Passwords aren't saved: they would lie outside the key ring, and be filled into the next form, wherever that one
  // sends them.
  credentials_enable_service: false,
  // The browser's maker isn't asked whether an API key is known as a stolen password.
  profile: { password_manager_leak_detection: false },
  // Nor is anything else that is typed into fields stored.
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: {
    // The theme's colour shows until the page is painted, and affects no page.
    theme: { color_scheme2: isDark ? 2 : 0 },
    // The command line switch for the size would apply to every later window as well.
    app_window_placement: {
      [firstWindow]: { left, top, right: left + 1280, bottom: top + 800, maximized: false },
    },
  },
})

/**
 * Prepares the profile folder for a new browser process. Callers hold the instance lock, so remaining lock files belong
 * to no process, or to a browser whose application was killed and that is about to end.
 */
export function prepareProfile(profile: string, isDark: boolean): void {
  mkdirSync(profile, { recursive: true, mode: 0o700 })
  for (const file of lockFiles) rmSync(join(profile, file), { force: true })
  removeSavedPasswords(join(profile, "Default"))
  try {
    writePreferences(join(profile, "Default", "Preferences"), isDark)
  } catch (error) {
    console.warn("The browser starts with the preferences that it has:", error)
  }
}

/**
 * Deletes the passwords that the browser saved under an older version of Tessro. It would still fill them in, whatever
 * the preferences say.
 */
function removeSavedPasswords(folder: string): void {
  try {
    const files = readdirSync(folder).filter(name => name.startsWith("Login Data"))
    for (const file of files) rmSync(join(folder, file), { force: true })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return
    console.warn("The passwords that the browser has saved are still there:", error)
  }
}

function writePreferences(file: string, isDark: boolean): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  const stored = readPreferences(file)
  const text = JSON.stringify(merge(stored, preferences(isDark, lastPosition(stored))))
  // An atomic write: on a full disk, the old preferences stay intact.
  const temporary = `${file}.tessro`
  try {
    writeFileSync(temporary, text, { mode: 0o600 })
    renameSync(temporary, file)
  } finally {
    rmSync(temporary, { force: true })
  }
}

interface WindowPosition {
  left?: number
  top?: number
}

/** Returns where the user has left the window, perhaps on the second screen. */
const lastPosition = ({ browser }: Tree): WindowPosition =>
  Object(Object(browser).app_window_placement)[firstWindow] ?? {}

/** Returns {} for a new profile, which has no such file, and for the empty one that a full disk leaves. */
function readPreferences(file: string): Tree {
  try {
    return JSON.parse(readFileSync(file, "utf8"))
  } catch {
    return {}
  }
}

type Tree = { [name: string]: Tree | unknown }

function merge(tree: Tree, change: Tree): Tree {
  const merged = { ...tree }
  for (const [name, value] of Object.entries(change)) {
    merged[name] = typeof value === "object" ? merge((tree[name] ?? {}) as Tree, value as Tree) : value
  }
  return merged
}

/** Returns the id of the process that still uses this profile. `SingletonLock` is a link to "HOST-PID". */
export function browserPidOf(profile: string): number | undefined {
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, "SingletonLock"))) ?? []
    if (host !== hostname()) return undefined
    return readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(profile) ? Number(pid) : undefined
  } catch {
    return undefined
  }
}

/** Waits for the end of a browser that has lost its application, and kills it after three seconds. */
export async function endOldBrowser(profile: string): Promise<void> {
  for (let attempt = 0; attempt < 30; attempt++) {
    if (!browserPidOf(profile)) return
    await wait(100)
  }
  const pid = browserPidOf(profile)
  if (pid) process.kill(pid, "SIGKILL")
}
