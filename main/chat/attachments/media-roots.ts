import { lstat, realpath } from "node:fs/promises"
import { join } from "node:path"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { realDirectory } from "../files/real-directory.ts"

/** Returns the real paths of the "media" folders in which the gateway keeps what it sends. */
export const findManagedMediaRoots = (directories: readonly string[]) =>
  rootsFrom(directories.map(findMediaRoot))

/**
 * Returns a function that returns the same folders as `findManagedMediaRoots`, but looks for each only until it is
 * found: whatever takes a folder's place later isn't the gateway's.
 */
export function pinManagedMediaRoots(directories: readonly string[]): () => Promise<string[]> {
  const pins = directories.map(directory => pinManagedMediaRoot(directory))
  return () => rootsFrom(pins.map(pin => pin()))
}

function pinManagedMediaRoot(directory: string): () => Promise<string> {
  let pin: Promise<string> | undefined
  return () => {
    // The folder may not exist yet.
    pin ??= findMediaRoot(directory).catch(error => {
      pin = undefined
      throw error
    })
    return pin
  }
}

async function rootsFrom(found: Promise<string>[]): Promise<string[]> {
  const settled = await Promise.allSettled(found)
  return [...new Set(settled.flatMap(root => (root.status === "fulfilled" ? [root.value] : [])))]
}

async function findMediaRoot(directory: string): Promise<string> {
  const parent = await realDirectory(directory, "The gateway's folder")
  const media = join(directory, "media")
  if ((await lstat(media)).isSymbolicLink()) throw new Error("The gateway's media folder is a link")
  const root = await realDirectory(await realpath(media), "The gateway's media folder")
  if (!isPathInside(root, parent)) throw new Error("The gateway's media folder lies elsewhere")
  return root
}
