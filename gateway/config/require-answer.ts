import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, readFileSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, resolve } from "node:path"
import { linkAt } from "./real-target.ts"

const mounts = "/proc/self/mountinfo"
const longestWait = 10_000
const mostLinks = 40

/**
 * Throws for a path on a network drive that is gone. Whoever asks such a drive waits until it is back, and all chats
 * would with this program. So another process asks first. The application does the same in
 * `main/core/files/require-answer.ts`.
 */
export async function requireAnswer(path: string): Promise<void> {
  if (!leadsTo(networkDrives(), resolve(path))) return
  const question = spawn("test", ["-e", path], { stdio: "ignore" })
  // Where there is no such program, the path is asked as any other.
  const answer = once(question, "exit").catch(() => "none")
  const silence = new Promise(end => setTimeout(end, longestWait).unref())
  const hasAnswered = await Promise.race([answer, silence])
  question.kill("SIGKILL")
  if (!hasAnswered) throw new Error(`${path} does not answer. Is its network drive connected?`)
}

/**
 * Where they begin. An `autofs` becomes one when it is asked. The drive with the user's home is left out: without it
 * nothing works, and nearly every file would be asked about.
 */
function networkDrives(): string[] {
  const table = existsSync(mounts) ? readFileSync(mounts, "utf8") : ""
  const drives = table.matchAll(/^(?:\S+ ){4}(\S+).* - (?:autofs|ceph|cifs|fuse\b|nfs|smb)/gm)
  return Array.from(drives, ([, place]) => place!.replaceAll("\\040", " ")).filter(
    place => !`${homedir()}/`.startsWith(`${place}/`),
  )
}

/** Follows links itself, one by one: the system would follow them onto the drive. */
function leadsTo(drives: string[], path: string, links = 0): boolean {
  const names = path.split("/")
  for (const index of names.keys()) {
    const place = names.slice(0, index + 1).join("/") || "/"
    if (drives.includes(place)) return true
    const link = linkAt(place)
    if (link === undefined) continue
    const target = resolve(dirname(place), link, ...names.slice(index + 1))
    return links < mostLinks && leadsTo(drives, target, links + 1)
  }
  return false
}
