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

/** What a package runs for a known command: once that has changed, the user has not allowed it. */
export function scriptsOf(knownCommand: string, folder: string): unknown[] {
  if (knownCommand === "git commit") return scriptsOfHooks(realTarget(folder))
  const [, name, options] = /^(?:p?npm|yarn) +(?:run +)?([^ ]+)(.*)/.exec(knownCommand) ?? []
  if (!name) return []
  // An option can lead to any other package.
  if (options) return [written]
  const scripts = closestPackage(realTarget(folder))?.scripts
  return ["pre", "", "post"].map(when => scripts?.[when + name])
}

/** Hooks mostly run `npm test` or lint-staged, at the top of the repository. */
function scriptsOfHooks(folder: string): unknown[] {
  const found = closestPackage(closestWith(".git", folder) ?? folder)
  return [found?.scripts, found?.["lint-staged"]]
}

type Package = { scripts?: Record<string, unknown>; "lint-staged"?: unknown }

/** The one in this folder or above it. */
function closestPackage(folder: string): Package | undefined {
  const top = closestWith(manifest, folder)
  if (!top) return undefined
  try {
    return JSON.parse(readFileSync(join(top, manifest), "utf8").replace(/^\uFEFF/, ""))
  } catch {
    return undefined
  }
}
