import { readFileSync, realpathSync, statSync } from "node:fs"
import { basename, join } from "node:path"

/** Installed as a Snap, as on Ubuntu, the browser may write to no hidden folder of the home but has one of its own. */
export function profileFolder(program: string, userData: string, home: string): string {
  const snap = snapOf(program)
  return snap ? join(home, "snap", snap, "common", "tessro") : join(userData, "browser")
}

/** Such a program is a link to "snap" itself. Beside it, Ubuntu has a short script that starts it. */
function snapOf(program: string): string | undefined {
  if (basename(realpathSync(program)) === "snap") return basename(program)
  if (statSync(program).size > 10_000) return undefined
  return /\/snap\/bin\/([\w-]+)/.exec(readFileSync(program, "utf8"))?.[1]
}
