import { spawnSync } from "node:child_process"
import {
  accessSync,
  chownSync,
  constants,
  readFileSync,
  renameSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs"

/**
 * Lets a new file take the place of an old one. In a team's folder a colleague could no longer write their own file after
 * that: so the new one is given to whom the old one belongs, or else the old one gets its text.
 */
export function takePlace(temporary: string, target: string) {
  const old = statSync(target, { throwIfNoEntry: false })
  const made = statSync(temporary)
  // A private file can have any group, as after a backup from another computer, and is still replaced as a whole.
  const isForGroup = (made.mode & 0o070) !== 0
  try {
    if (old && (old.uid !== made.uid || (isForGroup && old.gid !== made.gid)))
      chownSync(temporary, old.uid, old.gid)
  } catch {
    try {
      overwrite(target, readFileSync(temporary))
      return
    } catch {
      // It can't be written, such as one of this program's own that was made with sudo, or there is no room.
    }
  }
  renameSync(temporary, target)
}

/** The same file with another text, or with its old one when there is no room. */
export function overwrite(target: string, content: string | Buffer) {
  const old = readFileSync(target)
  const put = (text: string | Buffer) => {
    truncateSync(target)
    // Never as if the file were new: in a folder like /tmp, the system refuses that for a colleague's.
    writeFileSync(target, text, { flag: "r+", flush: true })
  }
  try {
    put(content)
  } catch (error) {
    put(old)
    throw error
  }
}

/** Who may change a file may not always add another one beside it. */
export function mayAddTo(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}

/**
 * What single colleagues may do with a file (`setfacl`) stands in a list that Node can't read. Where there is one, the
 * group seems to have more rights than all others.
 */
export function copyAccessList(from: string, to: string) {
  const mode = statSync(from, { throwIfNoEntry: false })?.mode ?? 0
  if ((mode >> 3) & ~mode & 0o7)
    spawnSync("cp", ["--attributes-only", "--preserve=mode", from, to], { stdio: "ignore" })
}
