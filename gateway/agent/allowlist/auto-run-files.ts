import { execFile } from "node:child_process"
import { existsSync, readdirSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, join, relative, resolve } from "node:path"
import { promisify } from "node:util"
import { realTarget } from "../../core/files/real-path.ts"
import { closestWith, isRealPathInside } from "../../tools/paths.ts"
import { isRealPathInsideIgnoringCase } from "./is-real-path-inside.ts"

/** Files and folders from which git, npm, ssh and the like start programs at their next command, whoever runs it. */
const autoRunNames = [
  ...[".git", ".gitconfig", ".husky", ".huskyrc", ".lintstagedrc", ".pre-commit-config.yaml"],
  ...[".npmrc", ".yarn", ".yarnrc", ".yarnrc.yml", "pnpm-workspace.yaml", ".cargo", ".ssh"],
]
/** Such files of tools that accept several formats: finds `lefthook.yml` and `.lintstagedrc.json`. */
const autoRunPattern =
  /^(\.?lefthook(-local)?|\.(lintstaged|husky)rc|(lint-staged|husky)\.config|\.pnpmfile)\.\w+$/

/** Whether writing this file can make another program execute code later, like a git hook or a shell profile does. */
export async function isAutoRunFile(file: string, chatFolder: string): Promise<boolean> {
  const paths = [file, realTarget(file)]
  const isNamed = (path: string) =>
    path
      .toLowerCase()
      .split(/[/\\]/)
      .some(part => autoRunNames.includes(part) || autoRunPattern.test(part))
  return (
    paths.some(path => isNamed(path) || isInBareRepository(path)) ||
    // Only for a chat in the home folder or above it: one that was opened in `~/bin` is meant to change programs.
    (isRealPathInside(homedir(), chatFolder) && isDotfileOrProgram(file)) ||
    (await isHook(file))
  )
}

/**
 * Whether a file is the `HEAD`, the `config` or a hook of a bare repository. Any folder with a `HEAD` file can be one,
 * even the folder in which git is started, and git then obeys its `config` and `hooks`.
 */
function isInBareRepository(path: string): boolean {
  const [name, folder] = [basename(path).toLowerCase(), dirname(path)]
  const repository = basename(folder).toLowerCase() === "hooks" ? dirname(folder) : folder
  const canRun = repository !== folder || /^config(\.worktree)?$/.test(name)
  return name === "head" || (canRun && existsSync(join(repository, "HEAD")))
}

/**
 * Whether a file is in the home folder's dotfiles: shell profiles, autostart entries, the settings of all programs. Or
 * in `~/bin`, which many systems put first on the PATH: a `git` there runs in place of the real one.
 */
function isDotfileOrProgram(file: string): boolean {
  const home = homedir()
  const [top, path] = [home, file].map(place => realTarget(place).toLowerCase())
  if (/^(\.[^.]|bin\/)/.test(relative(top!, path!))) return true
  // Dotfiles can be links to files that are kept elsewhere.
  return readdirSync(home, { withFileTypes: true }).some(
    entry =>
      entry.name.startsWith(".") &&
      entry.isSymbolicLink() &&
      isRealPathInsideIgnoringCase(file, join(home, entry.name)),
  )
}

/** Whether a file is in the folder to which the setting `core.hooksPath` has moved its repository's hooks. */
async function isHook(file: string): Promise<boolean> {
  const repository = closestWith(".git", dirname(realTarget(file)))
  // Starts git only in a repository: on a Mac without git, each start offers to install it.
  const hooks = repository && (await hooksPathOf(repository))
  return hooks ? isRealPathInsideIgnoringCase(file, resolve(repository, hooks)) : false
}

const run = promisify(execFile)
/**
 * Shares one git process between concurrent calls: a patch can change hundreds of files, and each start takes
 * milliseconds.
 */
const pendingLookups = new Map<string, Promise<string>>()

/**
 * Returns the folder in `core.hooksPath`, or "" if that isn't set or git is missing. Only git itself can resolve all of
 * its settings.
 */
function hooksPathOf(repository: string): Promise<string> {
  const pending = pendingLookups.get(repository)
  if (pending) return pending
  // Not started in the repository: with an entry such as `./bin` in the user's PATH, or an empty one in
  // LD_LIBRARY_PATH, git or one of its libraries would be somebody else's program from there.
  const lookup = run("git", ["-C", repository, "config", "--type=path", "core.hooksPath"], { timeout: 5000 })
    .then(({ stdout }) => stdout.trimEnd())
    .catch(() => "")
    .finally(() => pendingLookups.delete(repository))
  pendingLookups.set(repository, lookup)
  return lookup
}
