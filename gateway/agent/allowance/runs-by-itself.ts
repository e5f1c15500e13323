import { execFile } from "node:child_process"
import { existsSync, readdirSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, join, relative, resolve } from "node:path"
import { promisify } from "node:util"
import { realTarget } from "../../config/real-target.ts"
import { closestWith, isInside } from "../../tools/paths.ts"
import { isAt } from "./is-at.ts"

/** In them stands what git, npm, ssh and their like start at the next command, whoever gives it. */
const names = [
  ...[".git", ".gitconfig", ".husky", ".lintstagedrc", ".pre-commit-config.yaml"],
  ...[".npmrc", ".yarnrc", ".yarnrc.yml", "pnpm-workspace.yaml", ".cargo", ".ssh"],
]
/** The same, in several formats. */
const namesWithAnyEnding = /^(\.?lefthook(-local)?|\.lintstagedrc|lint-staged\.config|\.pnpmfile)\.\w+$/

/** Whether another program would run what is written there without being told to. */
export async function runsByItself(file: string, chatFolder: string): Promise<boolean> {
  const paths = [file, realTarget(file)]
  const isNamed = (path: string) =>
    path
      .toLowerCase()
      .split(/[/\\]/)
      .some(part => names.includes(part) || namesWithAnyEnding.test(part))
  return (
    paths.some(path => isNamed(path) || isOfRepository(path)) ||
    (isInside(chatFolder, homedir()) && isOfHome(file)) ||
    (await isHook(file))
  )
}

/** Git takes any folder with a HEAD for a repository, also the one that it works in. */
function isOfRepository(path: string): boolean {
  const [name, folder] = [basename(path).toLowerCase(), dirname(path)]
  const repository = basename(folder).toLowerCase() === "hooks" ? dirname(folder) : folder
  const canRun = repository !== folder || /^config(\.worktree)?$/.test(name)
  return name === "head" || (canRun && existsSync(join(repository, "HEAD")))
}

/** `~/.name`: what the shell and the desktop start, and the settings of all programs. */
function isOfHome(file: string): boolean {
  const home = homedir()
  const [top, path] = [home, file].map(place => realTarget(place).toLowerCase())
  if (/^\.[^.]/.test(relative(top!, path!))) return true
  // Some keep these files elsewhere, with links to them.
  return readdirSync(home, { withFileTypes: true }).some(
    entry => entry.name.startsWith(".") && entry.isSymbolicLink() && isAt(join(home, entry.name), file),
  )
}

/** Hooks can be in any folder of a repository. */
async function isHook(file: string): Promise<boolean> {
  const repository = closestWith(".git", dirname(realTarget(file)))
  // Git is not even started elsewhere: a Mac that has none would offer to install it, at each file.
  const hooks = repository && (await hooksOf(repository))
  return hooks ? isAt(resolve(repository, hooks), file) : false
}

const run = promisify(execFile)
/** A patch can change hundreds of files at once, and each start of git takes some milliseconds. */
const asked = new Map<string, Promise<string>>()

/** Only git knows all of its settings. Empty when there is no such one, or no git. */
function hooksOf(repository: string): Promise<string> {
  const known = asked.get(repository)
  if (known) return known
  const answer = run("git", ["config", "--type=path", "core.hooksPath"], { cwd: repository, timeout: 5000 })
    .then(({ stdout }) => stdout.trimEnd())
    .catch(() => "")
    .finally(() => asked.delete(repository))
  asked.set(repository, answer)
  return answer
}
