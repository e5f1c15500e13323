import { readdir, realpath } from "node:fs/promises"
import { basename, dirname, join } from "node:path"

/**
 * The real path of a file that a model has named. Macs write an "ü" in names as two letters, and a narrow space before
 * "AM": the model writes the usual ones. Of several names that look the same none is meant.
 */
export async function realPathByLook(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    // Plain letters look like no others, and a large folder takes its time.
    if (/^[!-~]*$/.test(path)) throw error
    const folder = await realPathByLook(dirname(path))
    const name = usualLetters(basename(path))
    const [found, ...others] = (await readdir(folder)).filter(entry => usualLetters(entry) === name)
    if (found === undefined || others.length) throw error
    return await realpath(join(folder, found))
  }
}

const usualLetters = (name: string) => name.normalize("NFC").replace(/[\u00a0\u202f]/g, " ")
