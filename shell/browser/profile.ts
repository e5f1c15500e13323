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

/** The browser's own locks. One left behind by another machine or container makes it hang without a word. */
const lockFiles = ["SingletonLock", "SingletonSocket", "SingletonCookie"]

/** Named after its start page. */
const firstWindow = "_text/html,"

/**
 * What has no switch. A download asks for its place, and the browser's own list of them doesn't cover the page. It
 * looks up no host that a page only mentions. It doesn't offer to keep what is typed into fields: a password would lie
 * there past the key ring, and come back in the next form, whoever that one sends it to. Nor does it ask its maker
 * whether an API key is known as a stolen password.
 * Its colour shows until the page is painted, and concerns no page.
 */
const preferences = (isDark: boolean, { left = 10, top = 10 }: Place) => ({
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
  net: { network_prediction_options: 2 },
  credentials_enable_service: false,
  profile: { password_manager_leak_detection: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: {
    theme: { color_scheme2: isDark ? 2 : 0 },
    // The switch for its size would hold for every later window as well.
    app_window_placement: {
      [firstWindow]: { left, top, right: left + 1280, bottom: top + 800, maximized: false },
    },
  },
})

/**
 * Makes the profile folder ready for a new browser. Whoever calls this holds the application's lock, so what
 * is still there belongs to nobody, or to a browser whose application was killed and that is about to end.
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

/** What an older version let the browser save is still filled in, whatever the preferences say. */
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
  const noted = readPreferences(file)
  const text = JSON.stringify(merge(noted, preferences(isDark, lastPlace(noted))))
  // On a full disk the old ones stay whole.
  const temporary = `${file}.tessro`
  try {
    writeFileSync(temporary, text, { mode: 0o600 })
    renameSync(temporary, file)
  } finally {
    rmSync(temporary, { force: true })
  }
}

interface Place {
  left?: number
  top?: number
}

/** Where the user has left the window, perhaps on the second screen. */
const lastPlace = ({ browser }: Tree): Place =>
  Object(Object(browser).app_window_placement)[firstWindow] ?? {}

/** A new profile has none, and a full disk leaves an empty file. */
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

/** The process that still uses this profile. */
export function profileUser(profile: string): number | undefined {
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, "SingletonLock"))) ?? []
    if (host !== hostname()) return undefined
    return readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(profile) ? Number(pid) : undefined
  } catch {
    return undefined
  }
}

/** Waits for the end of a browser that lost its application, and ends it when that takes too long. */
export async function outlastProfileUser(profile: string): Promise<void> {
  for (let attempt = 0; attempt < 30; attempt++) {
    if (!profileUser(profile)) return
    await wait(100)
  }
  const pid = profileUser(profile)
  if (pid) process.kill(pid, "SIGKILL")
}
