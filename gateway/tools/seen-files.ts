import { statSync } from "node:fs"
import { realTarget } from "../core/files/real-path.ts"
import { parseCommand } from "./parse-command.ts"
import { namedPath } from "./paths.ts"
import { replaceableText, versionOf } from "./text-file.ts"

/**
 * The files that a call has read or written, by path. Stored with its result: this is how a later call knows whether
 * the model has seen the whole file.
 */
export type SeenFiles = Record<string, SeenFile>

type SeenFile = {
  /** The version after the call (see `versionOf`). */
  version: string
  /** Set if the call showed or wrote only a part: the rest is as in this version. */
  restOf?: string
}

/** To be called immediately after the file was written, or with the version from before it was read. */
export function seenFile(path: string, restOf?: string, version = versionOf(path)): SeenFiles {
  return version ? { [realTarget(path)]: { version, ...(restOf !== undefined && { restOf }) } } : {}
}

/**
 * Programs that print files as they are. Others can name what they don't open: `grep /mnt/nas /proc/mounts` asks about
 * a drive that may not answer, and the gateway would wait for it.
 */
const printers = ["cat", "head", "sed", "tail"]

/**
 * Finds the files that a command has shown whole, as `cd src && cat a.ts b.ts` does. Many models look at files that
 * way, and had to write a long file a second time when that didn't count.
 */
export function filesShownBy(command: string, cwd: string, output: string): SeenFiles {
  const seen: SeenFiles = {}
  let folder = cwd
  for (const [program = "", ...args] of parseCommand(command)?.flat() ?? []) {
    if (program === "cd") folder = namedPath(args[0] ?? "~", folder)
    if (!printers.includes(program)) continue
    // Removes the line numbers, which many models want to see.
    const shown = program === "cat" && args.includes("-n") ? output.replace(/^ *\d+\t/gm, "") : output
    for (const arg of new Set(args)) Object.assign(seen, fileShownIn(shown, namedPath(arg, folder)))
  }
  return seen
}

function fileShownIn(output: string, path: string): SeenFiles {
  try {
    const version = versionOf(path)
    // Skips files that are too large for the output. A character has up to three bytes, and blank lines can follow.
    const text = statSync(path).size <= 4 * output.length ? replaceableText(path)?.trimEnd() : undefined
    return text && output.includes(text) ? seenFile(path, undefined, version) : {}
  } catch {
    // It is no path, but an option or a script for `sed`.
    return {}
  }
}
