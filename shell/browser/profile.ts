import { mkdirSync, readFileSync, readlinkSync, rmSync, statSync, writeFileSync } from "node:fs"
import { hostname } from "node:os"
import { dirname, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"

/** The browser's own locks. One left behind by another machine or container makes it hang without a word. */
const lockFiles = ["SingletonLock", "SingletonSocket", "SingletonCookie"]

/** What has no switch. A download asks for its place, and the browser's own list of them doesn't cover the page. */
const firstPreferences = {
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
}

/**
 * Makes the profile folder ready for a new browser. Whoever calls this holds the application's lock, so what
 * is still there belongs to nobody, or to a browser whose application was killed and that is about to end.
 */
export function prepareProfile(profile: string): void {
  mkdirSync(profile, { recursive: true, mode: 0o700 })
  for (const file of lockFiles) rmSync(join(profile, file), { force: true })
  const preferences = join(profile, "Default", "Preferences")
  // A full disk leaves an empty one.
  if (statSync(preferences, { throwIfNoEntry: false })?.size) return
  mkdirSync(dirname(preferences), { recursive: true, mode: 0o700 })
  writeFileSync(preferences, JSON.stringify(firstPreferences))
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
