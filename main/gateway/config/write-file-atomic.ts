import { randomUUID } from "node:crypto"
import { chmod, mkdir, readlink, realpath, rename, rm, stat, writeFile } from "node:fs/promises"
import { basename, dirname, join, resolve } from "node:path"

/**
 * Readers find the old text or the new one, never half of it. A link stays a link, an existing file keeps its
 * mode, and a new one is readable by its owner alone.
 */
export async function writeFileAtomic(path: string, text: string): Promise<void> {
  const target = await targetOf(path)
  const directory = dirname(target)
  await mkdir(directory, { recursive: true, mode: 0o700 })
  const existing = await stat(target).catch(() => undefined)
  const temporary = join(directory, `.${basename(target)}.${process.pid}.${randomUUID()}.tmp`)
  try {
    await writeFile(temporary, text, { flag: "wx", mode: 0o600, flush: true })
    if (existing) await chmod(temporary, existing.mode & 0o777)
    await rename(temporary, target)
  } finally {
    await rm(temporary, { force: true }).catch(() => {})
  }
}

async function targetOf(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch {
    const link = await readlink(path).catch(() => undefined)
    return link === undefined ? path : resolve(dirname(path), link)
  }
}
