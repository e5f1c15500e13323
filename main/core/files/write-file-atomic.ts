import { randomUUID } from "node:crypto"
import {
  chmodSync,
  mkdirSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { writeFile } from "node:fs/promises"
import { basename, dirname, join, resolve } from "node:path"
import { underWriteLock } from "./write-lock.ts"

interface WriteOptions {
  /** Only its owner can read the file from now on. Without this, one that is there keeps its mode. */
  isPrivate?: boolean
  /**
   * For a file that the gateway writes too: asked at the last moment, when nobody else can write. When it says no the
   * old file stays, and the answer is false.
   */
  isUnchanged?: () => boolean
}

/**
 * Replaces a file as a whole: readers find the old text or the new one, also after a kill or on a full disk. A link
 * stays a link, and a new file is readable by its owner alone.
 */
export async function writeFileAtomic(
  path: string,
  text: string,
  { isPrivate, isUnchanged }: WriteOptions = {},
): Promise<boolean> {
  const { target, temporary } = placesFor(path)
  makeFolderOf(target)
  try {
    await writeFile(temporary, text, draft)
    const mode = isPrivate ? undefined : statSync(target, { throwIfNoEntry: false })?.mode
    if (mode !== undefined) chmodSync(temporary, mode & 0o777)
    const replace = () => {
      if (isUnchanged?.() === false) return false
      renameSync(temporary, target)
      return true
    }
    return isUnchanged ? underWriteLock(replace) : replace()
  } catch (error) {
    throw namedAfter(target, error)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** The same at once, for the application's own files: nobody else writes them, and only their owner can read them. */
export function writeFileAtomicSync(path: string, text: string): void {
  const { target, temporary } = placesFor(path)
  makeFolderOf(target)
  try {
    writeFileSync(temporary, text, draft)
    renameSync(temporary, target)
  } catch (error) {
    throw namedAfter(target, error)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** The temporary file says nothing to anybody, and a full disk names no file at all. */
const namedAfter = (path: string, error: unknown) => Object.assign(error as Error, { path })

const makeFolderOf = (path: string) => mkdirSync(dirname(path), { recursive: true, mode: 0o700 })

/** A file with a long name gets a temporary one that the system still takes. */
const longestNamePart = 40

const draft = { flag: "wx", mode: 0o600, flush: true }

/** Where a file belongs, and where it is written first: in the same folder, so that it takes its place at once. */
export function placesFor(path: string) {
  const target = targetOf(path)
  const name = basename(target).slice(0, longestNamePart)
  return { target, temporary: join(dirname(target), `.${name}.${process.pid}.${randomUUID()}.tmp`) }
}

function targetOf(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    return linkedPath(path) ?? path
  }
}

/** Where a link leads that has nothing at its end yet. */
function linkedPath(path: string): string | undefined {
  try {
    return resolve(dirname(path), readlinkSync(path))
  } catch {
    return undefined
  }
}
