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
  /** Makes the file readable by its owner alone. Otherwise, an existing file keeps its mode. */
  isPrivate?: boolean
  /**
   * For a file that the gateway writes, too. Called under the write lock, right before the file is replaced: if the
   * result is false, the old file stays, and `writeFileAtomic` resolves with false.
   */
  isUnchanged?: () => boolean
}

/**
 * Replaces a file atomically: readers find the old text or the new one, even after a kill or on a full disk. A symbolic
 * link stays a link, and a new file is readable by its owner alone.
 */
export async function writeFileAtomic(
  path: string,
  text: string,
  { isPrivate, isUnchanged }: WriteOptions = {},
): Promise<boolean> {
  const { target, temporary } = atomicWritePaths(path)
  makeFolderOf(target)
  try {
    await writeFile(temporary, text, temporaryFileOptions)
    const mode = isPrivate ? undefined : statSync(target, { throwIfNoEntry: false })?.mode
    // The mode is only set if it differs: some network drives have one for all files, and refuse to set any.
    if (mode !== undefined && mode !== statSync(temporary).mode) chmodSync(temporary, mode & 0o777)
    const replace = () => {
      if (isUnchanged?.() === false) return false
      renameSync(temporary, target)
      return true
    }
    return isUnchanged ? underWriteLock(replace) : replace()
  } catch (error) {
    throw withPath(target, error)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/**
 * The synchronous form, for the application's own files: nothing else writes them, and only their owner can read them
 * afterwards.
 */
export function writeFileAtomicSync(path: string, text: string): void {
  const { target, temporary } = atomicWritePaths(path)
  makeFolderOf(target)
  try {
    writeFileSync(temporary, text, temporaryFileOptions)
    renameSync(temporary, target)
  } catch (error) {
    throw withPath(target, error)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/**
 * Adds the file's path to an error: the temporary file's means nothing to the user, and the error of a full disk has
 * none.
 */
const withPath = (path: string, error: unknown) => Object.assign(error as Error, { path })

const makeFolderOf = (path: string) => mkdirSync(dirname(path), { recursive: true, mode: 0o700 })

/** Characters. Keeps the temporary name within the system's limit if the file's own name is long. */
const maxNamePart = 40

const temporaryFileOptions = { flag: "wx", mode: 0o600, flush: true }

/**
 * Returns the file's real path, and a temporary one in the same folder, so that a rename replaces the file atomically.
 */
export function atomicWritePaths(path: string) {
  const target = targetOf(path)
  const name = basename(target).slice(0, maxNamePart)
  return { target, temporary: join(dirname(target), `.${name}.${process.pid}.${randomUUID()}.tmp`) }
}

function targetOf(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    return linkedPath(path) ?? path
  }
}

/** Returns the target of a symbolic link that leads to no file yet. */
function linkedPath(path: string): string | undefined {
  try {
    return resolve(dirname(path), readlinkSync(path))
  } catch {
    return undefined
  }
}
