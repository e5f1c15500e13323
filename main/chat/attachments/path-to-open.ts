import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"
import { chmod, realpath, stat } from "node:fs/promises"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { stagingRoot } from "../files/path-gate.ts"
import type { StagedAttachments } from "./types.ts"

/** Bytes. To compare more would keep the user waiting. */
const mostCompared = 512 * 1024 * 1024

/**
 * What another program gets for a file. What its user saves in the copy that was sent they never find again: so it is
 * their own file while that is still the same, and else a copy that can only be read.
 */
export async function pathToOpen(attachments: Pick<StagedAttachments, "sourceOf">, path: string) {
  if (!(await isStagedFile(path))) return path
  const own = attachments.sourceOf(path)
  if (own && !(await isStagedFile(own)) && (await isUsersOwn(own, path))) return own
  // Where a disk knows no such rights the file still opens.
  await chmod(path, 0o400).catch(() => {})
  return path
}

async function isStagedFile(path: string): Promise<boolean> {
  try {
    const [file, root] = await Promise.all([realpath(path), realpath(stagingRoot())])
    return isPathInside(file, root) && (await stat(file)).isFile()
  } catch {
    return false
  }
}

/** Copies whose user went on in their own file: by now that has more than the copy, and is still what they look for. */
const goneOn = new Set<string>()

async function isUsersOwn(path: string, copy: string): Promise<boolean> {
  try {
    const [found, { size }] = await Promise.all([stat(path), stat(copy)])
    if (!found.isFile()) return false
    if (goneOn.has(copy)) return true
    if (found.size !== size || size > mostCompared) return false
    const [one, other] = await Promise.all([checksum(path), checksum(copy)])
    if (one === other) goneOn.add(copy)
    return one === other
  } catch {
    return false
  }
}

async function checksum(path: string): Promise<string> {
  const hash = createHash("sha256")
  for await (const chunk of createReadStream(path)) hash.update(chunk)
  return hash.digest("hex")
}
