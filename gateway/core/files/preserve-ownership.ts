import { spawnSync } from "node:child_process"
import {
  accessSync,
  closeSync,
  constants,
  fchownSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readFileSync,
  readlinkSync,
  renameSync,
  statSync,
  writeSync,
} from "node:fs"

/** Open, since in a team's folder a colleague can put a link in its place, to a file of the user's own. */
export type NewFile = { path: string; file: number; content: string | Buffer }

/**
 * Lets a new file take the place of an old one. In a team's folder a colleague could no longer write their own file after
 * that: so the new one is given to whom the old one belongs, or else the old one gets its text.
 */
export function takePlace({ path, file, content }: NewFile, target: string) {
  const old = statSync(target, { throwIfNoEntry: false })
  const made = fstatSync(file)
  // A private file can have any group, as after a backup from another computer, and is still replaced as a whole.
  const isForGroup = (made.mode & 0o070) !== 0
  try {
    if (old && (old.uid !== made.uid || (isForGroup && old.gid !== made.gid)))
      fchownSync(file, old.uid, old.gid)
  } catch {
    try {
      overwrite(target, content)
      return
    } catch {
      // It can't be written, such as one of this program's own that was made with sudo, or there is no room.
    }
  }
  renameSync(path, target)
}

/** The same file with another text, or with its old one when there is no room. */
export function overwrite(target: string, content: string | Buffer) {
  // Never as if the file were new: in a folder like /tmp, the system refuses that for a colleague's.
  const file = openSync(target, "r+")
  try {
    if (process.platform === "linux" && readlinkSync(`/proc/self/fd/${file}`) !== target)
      throw new Error(`${target} has just been replaced by somebody else`)
    const old = readFileSync(file)
    try {
      put(file, typeof content === "string" ? Buffer.from(content) : content)
    } catch (error) {
      put(file, old)
      throw error
    }
  } finally {
    closeSync(file)
  }
}

function put(file: number, text: Buffer) {
  for (let place = 0; place < text.length; ) place += writeSync(file, text, place, text.length - place, place)
  // Only now: at no moment is the file empty.
  ftruncateSync(file, text.length)
  fsyncSync(file)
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
export function copyAccessList(from: string, { file }: NewFile) {
  const mode = statSync(from, { throwIfNoEntry: false })?.mode ?? 0
  if ((mode >> 3) & ~mode & 0o7)
    spawnSync("cp", ["--attributes-only", "--preserve=mode", from, "/dev/fd/3"], {
      stdio: ["ignore", "ignore", "ignore", file],
    })
}
