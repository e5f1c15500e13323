import { lstat, mkdir, realpath, stat } from "node:fs/promises"
import { join } from "node:path"
import { isPathInside } from "../../core/files/is-path-inside.ts"

/** The identity of a folder. It must not change as long as files are created below it. */
interface DirectoryRecord {
  lexicalPath: string
  canonicalPath: string
  dev: bigint
  ino: bigint
}

/**
 * Creates nested folders that only the user can enter. The user may have replaced the first one with a symbolic link,
 * but none of the others may be one.
 */
export async function ensureStagingDirectory(first: string, names: string[]): Promise<DirectoryRecord[]> {
  const chain = [await ensureDirectory(await realpath(first).catch(() => first))]
  for (const name of names) {
    const parent = chain.at(-1)!.canonicalPath
    const directory = await ensureDirectory(join(parent, name))
    if (!isPathInside(directory.canonicalPath, parent)) throw invalidDirectory()
    chain.push(directory)
  }
  return chain
}

export async function verifyStagingDirectory(chain: readonly DirectoryRecord[]): Promise<void> {
  for (const known of chain) {
    const now = await recordOf(known.lexicalPath)
    const isSame = now.canonicalPath === known.canonicalPath && now.dev === known.dev && now.ino === known.ino
    if (!isSame) throw invalidDirectory()
  }
}

async function ensureDirectory(path: string): Promise<DirectoryRecord> {
  try {
    await lstat(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error
    await mkdir(path, { mode: 0o700 }).catch((cause: NodeJS.ErrnoException) => {
      // The gateway creates the same folders (a race).
      if (cause.code !== "EEXIST") throw cause
    })
  }
  return recordOf(path)
}

async function recordOf(lexicalPath: string): Promise<DirectoryRecord> {
  if (!(await lstat(lexicalPath)).isDirectory()) throw invalidDirectory()
  const canonicalPath = await realpath(lexicalPath)
  const directory = await stat(canonicalPath, { bigint: true })
  if (!directory.isDirectory()) throw invalidDirectory()
  return { lexicalPath, canonicalPath, dev: directory.dev, ino: directory.ino }
}

const invalidDirectory = () => new Error("Invalid Tarvo staging directory")
