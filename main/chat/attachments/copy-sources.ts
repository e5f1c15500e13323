import { appendFile, readFile, stat, writeFile } from "node:fs/promises"

const noteOf = (copy: string) => `${copy}.taken-from`
const markOf = (copy: string) => `${copy}.opened`

/** Notes beside a copy where the user took the file from. They click it in its chat on other days, too. */
export const noteSource = (copy: string, path: string) =>
  writeFile(noteOf(copy), path, { flag: "wx", mode: 0o600 })

export const notedSource = (copy: string) => readFile(noteOf(copy), "utf8").catch(() => undefined)

/** From then on the user's own file has more than its copy, and is still what they look for. */
export const noteOpened = (copy: string) => appendFile(markOf(copy), "", { mode: 0o600 })

export const wasOpened = (copy: string) =>
  stat(markOf(copy)).then(
    () => true,
    () => false,
  )
