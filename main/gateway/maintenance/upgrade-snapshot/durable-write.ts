import { open, rename, rm } from "node:fs/promises"
import { dirname } from "node:path"

const isWindows = process.platform === "win32"

/** Waits until a file's content is on the disk, and not only in the system's memory. */
export async function flushFile(path: string): Promise<void> {
  await using file = await open(path, isWindows ? "r+" : "r")
  await file.sync()
}

/** Waits until the names in a folder are on the disk. Windows has no such call. */
export async function flushFolder(path: string): Promise<void> {
  if (!isWindows) await flushFile(path)
}

export async function writeJsonDurably(path: string, value: unknown): Promise<void> {
  const draft = `${path}.tmp`
  await rm(draft, { force: true })
  {
    await using file = await open(draft, "wx", 0o600)
    await file.writeFile(`${JSON.stringify(value, null, 2)}\n`)
    await file.sync()
  }
  await rename(draft, path)
  await flushFile(path)
  await flushFolder(dirname(path))
}
