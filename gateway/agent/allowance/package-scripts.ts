import { readFileSync } from "node:fs"
import { basename, join } from "node:path"
import { realTarget } from "../../config/real-target.ts"
import { closestWith } from "../../tools/paths.ts"

const manifest = "package.json"

/** How often agents have written one. */
let written = 0

export function notePackages(files: string[]) {
  if (files.some(file => basename(realTarget(file)).toLowerCase() === manifest)) written++
}

/** What npm and its like run for a known command: once that has changed, the user has not allowed it. */
export function scriptsOf(knownCommand: string, folder: string): unknown[] {
  const [, name, options] = /^(?:p?npm|yarn) +(?:run +)?([^ ]+)(.*)/.exec(knownCommand) ?? []
  if (!name) return []
  // An option can lead to any other package.
  if (options) return [written]
  const scripts = scriptsIn(realTarget(folder))
  return ["pre", "", "post"].map(when => scripts?.[when + name])
}

/** Those of the nearest package, in this folder or above it. */
function scriptsIn(folder: string): Record<string, unknown> | undefined {
  const top = closestWith(manifest, folder)
  if (!top) return undefined
  try {
    return JSON.parse(readFileSync(join(top, manifest), "utf8").replace(/^\uFEFF/, "")).scripts
  } catch {
    return undefined
  }
}
