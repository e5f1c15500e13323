import { appendFile, readFile, realpath, stat, writeFile } from "node:fs/promises"
import { extname } from "node:path"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { stagingRoot } from "../files/path-gate.ts"

const noteOf = (copy: string) => `${copy}.taken-from`
const markOf = (copy: string) => `${copy}.opened`

/** Notes beside a copy where the user took the file from. They click it in its chat on other days, too. */
export const noteSource = (copy: string, path: string) =>
  writeFile(noteOf(copy), path, { flag: "wx", mode: 0o600 })

/**
 * Where the user took a copy from. Beside any other file an agent or an archive could have put such a note, and a file
 * of another type could be a program.
 */
export async function notedSource(copy: string): Promise<string | undefined> {
  if (!(await isStagedFile(copy))) return undefined
  const source = await readFile(noteOf(copy), "utf8").catch(() => "")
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

/** From then on the user's own file has more than its copy, and is still what they look for. */
export const noteOpened = (copy: string) => appendFile(markOf(copy), "", { mode: 0o600 })

export const wasOpened = (copy: string) =>
  stat(markOf(copy)).then(
    () => true,
    () => false,
  )
