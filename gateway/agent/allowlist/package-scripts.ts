import { readFileSync } from "node:fs"
import { basename, join } from "node:path"
import { realTarget } from "../../core/files/real-path.ts"
import { closestWith } from "../../tools/paths.ts"
import { versionOf } from "../../tools/text-file.ts"

const manifest = "package.json"

/** Counts how often agents have written a `package.json`. */
let packageWriteCount = 0

export function countPackageWrites(files: string[]) {
  if (files.some(file => basename(realTarget(file)).toLowerCase() === manifest)) packageWriteCount++
}

/**
 * Returns the package scripts that a known command can run. They are part of what the user allows: a changed script is
 * asked about again.
 */
export function scriptsOf(commandPrefix: string, folder: string): unknown[] {
  if (commandPrefix === "git commit") return scriptsOfHooks(realTarget(folder))
  const [, options] = /^(?:p?npm|yarn) +(?:run +)?[^ ]+(.*)/.exec(commandPrefix) ?? []
  if (options === undefined) return []
  // Options can select any other package, so each `package.json` that an agent writes ends the permission.
  if (options) return [packageWriteCount]
  // All of them, since one script can start any other, as `npm run clean && tsc` does.
  return [closestPackage(realTarget(folder))?.scripts]
}

/**
 * Returns what the hooks of `git commit` mostly run: `npm test` or lint-staged, at the top of the repository. Those of
 * husky 4 and of Vue's yorkie run the commands in `husky` and `gitHooks`.
 */
function scriptsOfHooks(folder: string): unknown[] {
  const found = closestPackage(closestWith(".git", folder) ?? folder)
  return [found?.scripts, found?.["lint-staged"], found?.husky, found?.gitHooks]
}

type Package = { scripts?: unknown; "lint-staged"?: unknown; husky?: unknown; gitHooks?: unknown }

/** Returns the content of the closest `package.json`, or undefined if there is none or it can't be read. */
function closestPackage(folder: string): Package | undefined {
  const top = closestWith(manifest, folder)
  if (!top) return undefined
  const file = join(top, manifest)
  // A pipe has no version, and reading it would block.
  if (!versionOf(file)) return undefined
  try {
    return JSON.parse(readFileSync(file, "utf8").replace(/^\uFEFF/, ""))
  } catch {
    return undefined
  }
}
