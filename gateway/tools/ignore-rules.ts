import { existsSync, readFileSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, join, relative, sep } from "node:path"
import ignore, { type Ignore } from "ignore"
import { closestWith } from "./paths.ts"

/** The rules of one folder, for everything below it. */
export type Rules = { folder: string; rules: Ignore }

/** What git would leave out is found by the same files, whether there is a repository or not. */
export function rulesOf(folder: string): Rules[] {
  const isTop = existsSync(join(folder, ".git"))
  const files = [
    ...(isTop ? [userWide(), join(folder, ".git", "info", "exclude")] : []),
    join(folder, ".gitignore"),
  ]
  const texts = files.flatMap(readIfAny)
  return texts.length ? [{ folder, rules: ignore({ ignorecase: false }).add(texts.join("\n")) }] : []
}

const userWide = () => join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "git", "ignore")

/**
 * The rules from above for a search that begins in `root`. When they leave out the root itself it was asked for by
 * name, and they do not count.
 */
export function rulesAbove(root: string, chatFolder: string): Rules[] {
  const top = closestWith(".git", root) ?? (root.startsWith(chatFolder + sep) ? chatFolder : root)
  const above: Rules[] = []
  for (let folder = root; folder !== top; ) {
    folder = dirname(folder)
    above.unshift(...rulesOf(folder))
  }
  return isIgnored(root, true, above) ? [] : above
}

/** The rules of the folder closest to the path that say something about it decide. */
export function isIgnored(path: string, isFolder: boolean, all: Rules[]): boolean {
  for (const { folder, rules } of all.toReversed()) {
    const { ignored, unignored } = rules.test(relative(folder, path) + (isFolder ? "/" : ""))
    if (ignored || unignored) return ignored
  }
  return false
}

function readIfAny(path: string): string[] {
  try {
    return [readFileSync(path, "utf8")]
  } catch {
    return []
  }
}
