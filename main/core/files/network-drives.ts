import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, readFileSync, readlinkSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, resolve } from "node:path"

const mountTable = "/proc/self/mountinfo"
const longestWait = 5000
const mostLinks = 40

/** What has been asked and has not answered yet, and whether it does in time. It may answer tomorrow. */
const questions = new Map<string, Promise<boolean>>()
/** The network drives at the latest look, as the table names them. */
let connected = ""

/**
 * Throws for a path on a network drive that is gone. Whoever asks such a drive waits until it is back and can't even be
 * killed, so another process asks first. The application and the gateway share no code, and both have this file.
 */
export async function requireResponsiveDrive(path: string): Promise<void> {
  if (!(await isDriveResponsive(path)))
    throw new Error(`${path} does not answer. Is its network drive connected?`)
}

/** Also for a path that leads nowhere: only a drive can keep silent. */
export async function isDriveResponsive(path: string, mounts = mountTable): Promise<boolean> {
  const share = shareOf(resolve(path), networkDrives(mounts))
  if (share === undefined) return true
  if (!questions.has(share)) questions.set(share, ask(share))
  return await questions.get(share)!
}

/** Whether each look takes its time there. */
export const isFarAway = (path: string) => shareOf(resolve(path), networkDrives(mountTable)) !== undefined

/** The drives below a folder that are gone: whoever walks through it goes around them. */
export async function silentBelow(folder: string): Promise<string[]> {
  const drives = networkDrives(mountTable).filter(place => isIn(folder, place))
  const found = await Promise.all(drives.map(async place => ((await isDriveResponsive(place)) ? [] : place)))
  return found.flat()
}

/** Of a file the system still knows that it was there: only the room on the drive is always asked for anew. */
function ask(share: string): Promise<boolean> {
  const question = spawn("stat", ["-f", share], { stdio: "ignore" })
  // Where there is no such program, the drive is used as any other.
  const answer = once(question, "exit")
    .catch(() => {})
    .then(() => {
      questions.delete(share)
      return true
    })
  const silence = new Promise<boolean>(end => setTimeout(end, longestWait, false).unref())
  return Promise.race([answer, silence])
}

/** Where they begin. The one with the user's home is left out: without it nothing works. */
function networkDrives(mounts: string): string[] {
  const table = existsSync(mounts) ? readFileSync(mounts, "utf8") : ""
  const found = [...table.matchAll(/^(?:\S+ ){4}(\S+) .* - (?:autofs|ceph|cifs|fuse\b|nfs|smb)/gm)]
  // The questions to a drive that was connected anew may still wait for the old connection.
  if (String(found) !== connected) questions.clear()
  connected = String(found)
  const drives = found.map(([, place]) => place!.replaceAll("\\040", " "))
  const home = shareOf(homedir(), drives) ?? homedir()
  return drives.filter(place => !isIn(place, home))
}

const isIn = (folder: string, path: string) => `${path}/`.startsWith(folder.replace(/\/?$/, "/"))

/**
 * The drive that a path leads to, with the first folder there: some hold one share beside the other. Links are followed
 * one by one, the system would follow them onto the drive.
 */
function shareOf(path: string, drives: string[], links = 0): string | undefined {
  if (!drives.length) return undefined
  const names = path.split("/")
  const drive = drives.findLast(place => isIn(place, path))
  if (drive !== undefined) return names.slice(0, drive.split("/").length + 1).join("/")
  for (const index of names.keys()) {
    const place = names.slice(0, index + 1).join("/") || "/"
    const link = linkAt(place)
    if (link === undefined) continue
    const target = resolve(dirname(place), link, ...names.slice(index + 1))
    return links < mostLinks ? shareOf(target, drives, links + 1) : undefined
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
