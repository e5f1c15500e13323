import { spawnSync } from "node:child_process"
import {
  accessSync,
  closeSync,
  constants,
  fchownSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  lstatSync,
  openSync,
  readFileSync,
  renameSync,
  type Stats,
  writeSync,
} from "node:fs"
import { basename, dirname } from "node:path"

/** Open, since in a team's folder a colleague can put a link in its place, to a file of the user's own. */
export type NewFile = { path: string; file: number; content: string | Buffer }

/** `O_PATH` of Linux, which Node doesn't name: a folder that can be written may still be unreadable. */
const asPlace = 0o10000000

/**
 * A folder under a path that leads to this very one, even when a colleague puts a link in its place meanwhile. Only Linux
 * has such paths.
 */
export function inSameFolder<T>(folder: string, work: (folder: string) => T): T {
  if (process.platform !== "linux") return work(folder)
  const held = openSync(folder, constants.O_DIRECTORY | asPlace)
  const place = `/proc/self/fd/${held}`
  try {
    return work(lstatSync(place, { throwIfNoEntry: false }) ? place : folder)
  } catch (error) {
    // To people the other path says nothing.
    const { message } = error as Error
    throw Object.assign(error as Error, { message: message.replaceAll(place, folder) })
  } finally {
    closeSync(held)
  }
}

/**
 * Lets a new file take the place of an old one. In a team's folder a colleague could no longer write their own file after
 * that: so the new one is given to whom the old one belongs, or else the old one gets its text.
 */
export function replacePreservingOwner({ path, file, content }: NewFile, target: string) {
  const old = lstatSync(target, { throwIfNoEntry: false })
  const made = fstatSync(file)
  // A private file can have any group, as after a backup from another computer, and is still replaced as a whole.
  const isForGroup = (made.mode & 0o070) !== 0
  if (old && (old.uid !== made.uid || (isForGroup && old.gid !== made.gid))) {
    try {
      fchownSync(file, old.uid, old.gid)
    } catch {
      try {
        overwrite(target, content, old)
        return
      } catch {
        // It can't be written, such as one of this program's own that was made with sudo, or there is no room.
      }
    }
  }
  renameSync(path, target)
}

/** The same file with another text, or with its old one when there is no room. */
export function overwrite(target: string, content: string | Buffer, old: Stats) {
  // Never as if the file were new: in a folder like /tmp, the system refuses that for a colleague's.
  const file = openSync(target, "r+")
  try {
    const { dev, ino } = fstatSync(file)
    if (dev !== old.dev || ino !== old.ino)
      throw new Error(`${target} has just been replaced by somebody else`)
    const before = readFileSync(file)
    try {
      put(file, typeof content === "string" ? Buffer.from(content) : content)
    } catch (error) {
      put(file, before)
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
export function canCreateFilesIn(folder: string): boolean {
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
  const mode = lstatSync(from, { throwIfNoEntry: false })?.mode ?? 0
  if ((mode >> 3) & ~mode & 0o7)
    spawnSync("cp", ["--attributes-only", "--preserve=mode", `./${basename(from)}`, "/dev/fd/3"], {
      cwd: dirname(from),
      stdio: ["ignore", "ignore", "ignore", file],
      // A colleague can put a pipe there.
      timeout: 1000,
    })
}
