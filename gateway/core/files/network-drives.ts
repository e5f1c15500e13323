import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, readFileSync, readlinkSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, resolve } from "node:path"

const mountTable = "/proc/self/mountinfo"
const checkTimeoutMs = 5000
const maxLinks = 40

/** Pending checks by share: whether the drive responds in time. A check itself can hang until the drive is back. */
const pendingChecks = new Map<string, Promise<boolean>>()
/** The network drives when they were last listed, to notice a change. */
let lastDrives = ""

/**
 * Throws if a path is on a network drive that doesn't respond. A process that accesses such a drive hangs until the
 * drive is back, and can't even be killed, so another process checks it first. The application and the gateway share no
 * code, so both have a copy of this file.
 */
export async function requireResponsiveDrive(path: string): Promise<void> {
  if (!(await isDriveResponsive(path)))
    throw new Error(`${path} does not answer. Is its network drive connected?`)
}

/** Whether a path can be accessed without hanging. True for a missing path as well: only a network drive can hang. */
export async function isDriveResponsive(path: string, mounts = mountTable): Promise<boolean> {
  const share = shareOf(resolve(path), networkDrives(mounts))
  if (share === undefined) return true
  if (!pendingChecks.has(share)) pendingChecks.set(share, checkDrive(share))
  return await pendingChecks.get(share)!
}

/** Whether a path is on a network drive, where each access is slow. */
export const isOnNetworkDrive = (path: string) =>
  shareOf(resolve(path), networkDrives(mountTable)) !== undefined

/** Returns the network drives below a folder that don't respond, so that a search can skip them. */
export async function unresponsiveDrivesBelow(folder: string): Promise<string[]> {
  const drives = networkDrives(mountTable).filter(place => isPathInside(place, folder))
  const found = await Promise.all(drives.map(async place => ((await isDriveResponsive(place)) ? [] : place)))
  return found.flat()
}

/**
 * Whether a drive responds in time. Queries its free space: unlike information about its files, that is never cached.
 */
function checkDrive(share: string): Promise<boolean> {
  const stat = spawn("stat", ["-f", share], { stdio: "ignore" })
  // Without the program `stat`, the drive counts as responsive.
  const exited = once(stat, "exit")
    .catch(() => {})
    .then(() => {
      pendingChecks.delete(share)
      return true
    })
  const timeout = new Promise<boolean>(end => setTimeout(end, checkTimeoutMs, false).unref())
  return Promise.race([exited, timeout])
}

/** Returns the mount points of network drives, except the one with the user's home: without that, nothing works. */
function networkDrives(mounts: string): string[] {
  const table = existsSync(mounts) ? readFileSync(mounts, "utf8") : ""
  // Finds "/mnt/a" in "50 32 0:46 / /mnt/a rw shared:1 - nfs4 nas:/ rw".
  const found = [...table.matchAll(/^(?:\S+ ){4}(\S+) .* - (?:autofs|ceph|cifs|fuse\b|nfs|smb)/gm)]
  // Pending checks of a reconnected drive may still wait for its old connection.
  if (String(found) !== lastDrives) pendingChecks.clear()
  lastDrives = String(found)
  const drives = found.map(([, place]) => place!.replaceAll("\\040", " "))
  const home = shareOf(homedir(), drives) ?? homedir()
  return drives.filter(place => !isPathInside(home, place))
}

const isPathInside = (path: string, folder: string) => `${path}/`.startsWith(folder.replace(/\/?$/, "/"))

/**
 * Returns the network drive that a path leads to, with the first folder on it, since some contain several shares side
 * by side. Resolves links one by one: the system would follow them onto the drive.
 */
function shareOf(path: string, drives: string[], links = 0): string | undefined {
  if (!drives.length) return undefined
  const names = path.split("/")
  const drive = drives.findLast(place => isPathInside(path, place))
  if (drive !== undefined) return names.slice(0, drive.split("/").length + 1).join("/")
  for (const index of names.keys()) {
    const place = names.slice(0, index + 1).join("/") || "/"
    const link = linkAt(place)
    if (link === undefined) continue
    const target = resolve(dirname(place), link, ...names.slice(index + 1))
    return links < maxLinks ? shareOf(target, drives, links + 1) : undefined
  }
  return undefined
}

function linkAt(path: string): string | undefined {
  try {
    return readlinkSync(path)
  } catch {
    return undefined
  }
}
