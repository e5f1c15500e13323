import { readFileSync, realpathSync, statSync } from "node:fs"
import { basename, join } from "node:path"

/**
 * Returns the folder for the browser's profile. A browser that is installed as a Snap, as on Ubuntu, can't write to
 * hidden folders in the home folder, but has a folder of its own there.
 */
export function profileFolder(program: string, userData: string, home: string): string {
  const snap = snapOf(program)
  return snap ? join(home, "snap", snap, "common", "tessro") : join(userData, "browser")
}

/**
 * Returns the name of the Snap that the program belongs to, or undefined. A Snap's program is a link to "snap" itself.
 * Ubuntu also has a short script that starts it.
 */
function snapOf(program: string): string | undefined {
  if (basename(realpathSync(program)) === "snap") return basename(program)
  if (statSync(program).size > 10_000) return undefined
  return /\/snap\/bin\/([\w-]+)/.exec(readFileSync(program, "utf8"))?.[1]
}
