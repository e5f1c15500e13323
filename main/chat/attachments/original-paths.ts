import { appendFile, readFile, realpath, stat, writeFile } from "node:fs/promises"
import { extname } from "node:path"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { stagingRoot } from "../files/path-gate.ts"

const originalPathFile = (copy: string) => `${copy}.taken-from`
const openedMarkerFile = (copy: string) => `${copy}.opened`

/** Stores the path of the original beside its copy, since users open an attachment in its chat on later days, too. */
export const storeOriginalPath = (copy: string, path: string) =>
  writeFile(originalPathFile(copy), path, { flag: "wx", mode: 0o600 })

/**
 * Returns the path of a copy's original. Notes beside files that weren't staged are ignored, since an agent or an
 * archive could have put them there, and so is an original with another extension, which could be a program.
 */
export async function readOriginalPath(copy: string): Promise<string | undefined> {
  if (!(await isStagedFile(copy))) return undefined
  const source = await readFile(originalPathFile(copy), "utf8").catch(() => "")
  return source && extname(source) === extname(copy) ? source : undefined
}

export async function isStagedFile(path: string): Promise<boolean> {
  try {
    const [file, root] = await Promise.all([realpath(path), realpath(stagingRoot())])
    return isPathInside(file, root) && (await stat(file)).isFile()
  } catch {
    return false
  }
}

/**
 * Marks a copy whose original was opened. From then on, the user may have changed the original, and it is still the
 * file to open.
 */
export const markOriginalOpened = (copy: string) => appendFile(openedMarkerFile(copy), "", { mode: 0o600 })

export const wasOriginalOpened = (copy: string) =>
  stat(openedMarkerFile(copy)).then(
    () => true,
    () => false,
  )
