import { readdir, realpath } from "node:fs/promises"
import { basename, dirname, join } from "node:path"

/**
 * Returns the real path of a file that a model has named. macOS writes "ü" in file names as two characters, and a
 * narrow space before "AM", while models write the usual ones. Rejects if several names look the same.
 */
export async function realPathOfLookalike(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    // Only spaces and characters beyond ASCII have lookalikes, and searching a large folder takes a while.
    if (/^[!-~]*$/.test(path)) throw error
    const folder = await realPathOfLookalike(dirname(path))
    const name = normalizeCharacters(basename(path))
    const [found, ...others] = (await readdir(folder)).filter(entry => normalizeCharacters(entry) === name)
    if (found === undefined || others.length) throw error
    return await realpath(join(folder, found))
  }
}

const normalizeCharacters = (name: string) => name.normalize("NFC").replace(/[\u00a0\u202f]/g, " ")
