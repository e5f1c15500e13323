import { existsSync, readFileSync, statSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, join, relative, sep } from "node:path"
import ignore, { type Ignore } from "ignore"
import { closestWith } from "./paths.ts"

/** The ignore rules of one folder, for everything below it. */
export type Rules = { folder: string; rules: Ignore }

/** Returns the ignore rules of a folder from the same files as git, whether there is a repository or not. */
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
 * Returns the ignore rules from above `root`, where a search begins. If they exclude `root` itself, they don't apply:
 * the model has asked for it by name.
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

/** Whether a path is ignored. Of all folders with a rule for it, the closest one decides. */
export function isIgnored(path: string, isFolder: boolean, all: Rules[]): boolean {
  for (const { folder, rules } of all.toReversed()) {
    const { ignored, unignored } = rules.test(relative(folder, path) + (isFolder ? "/" : ""))
    if (ignored || unignored) return ignored
  }
  return false
}

/** Bytes. Compiling the rules of larger files takes the memory that the gateway needs. */
const maxFileBytes = 1024 * 1024

function readIfAny(path: string): string[] {
  try {
    const info = statSync(path)
    // In somebody else's folder, it can be a pipe, or a link to a device: reading that would never end.
    return info.isFile() && info.size <= maxFileBytes ? [readFileSync(path, "utf8")] : []
  } catch {
    return []
  }
}
