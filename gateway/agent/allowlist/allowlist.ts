import { homedir } from "node:os"
import { basename, dirname, resolve } from "node:path"
import { realTarget } from "../../core/files/real-path.ts"
import type { ToolCall } from "../../protocol/run-events.ts"
import { isPathInside, isRealPathInside, resolvePath } from "../../tools/paths.ts"
import { onlyReads } from "../../tools/reading-commands.ts"
import { commandPrefixes } from "./command-prefix.ts"
import { scriptsOf } from "./package-scripts.ts"

/** What the user can allow beyond a single call. For the rest of a chat, it covers only what the question shows. */
export type ChatPermission = {
  /** The call runs without a question only if all of these were allowed before. */
  keys: string[]
  /** The label of the button. `optionName` on the page recognises these texts, and translates them. */
  label: string
}

/**
 * Returns what the user can allow for a command, or for a dangerous call that writes no files. For writes, see
 * `permissionForFiles`.
 */
export function permissionForCall({ kind, name, input }: ToolCall, cwd: string): ChatPermission {
  const { command, cwd: folder = "." } = input
  if (kind !== "execute" || typeof command !== "string") {
    return { keys: [`${name} ${JSON.stringify(input)}`], label: "Allow this in this chat" }
  }
  const [workingFolder, text] = followLeadingCd(command, resolvePath(String(folder), cwd))
  const prefixes = commandPrefixes(text, workingFolder)
  // Only a part of the key, so it is never shown.
  const allowedCommands = prefixes.length
    ? prefixes.map(prefix => ["any arguments", prefix, ...scriptsOf(prefix, workingFolder)])
    : [["same text", withoutReader(text)]]
  return {
    keys: allowedCommands.map(allowed => JSON.stringify([workingFolder, ...allowed])),
    label: `Allow ${prefixes.join(", ") || "this command"} in this chat`,
  }
}

/** Splits off a leading `cd`, which many models add. Returns the folder to which it leads, and what runs there. */
function followLeadingCd(command: string, folder: string): [string, string] {
  const [, plain, quoted, rest] =
    /^cd (?!"?-)(?:([\w./-]+)|"([\p{L}\p{M}\w ./-]+)") && (.+)$/su.exec(command) ?? []
  return rest ? [resolve(folder, plain ?? quoted!), rest] : [folder, command]
}

/**
 * Removes ` 2>&1 | tail -20` from the end: reading more or less of the output is the same command. If the pipe stands
 * in quotes, the quotes after it aren't in pairs, so `onlyReads` is false. Commands of several lines stay as they are:
 * `EOF | tail` doesn't end a here-document, so a shell that reads one would also run `EOF`.
 */
function withoutReader(command: string): string {
  if (command.includes("\n")) return command
  const [, start, reader] = /^(.*[^\\]) \| ([\w ,'"+-]+)$/.exec(command) ?? []
  return (start && onlyReads(reader!) ? start : command).replace(/(?<!\\) 2>(&1|\/dev\/null)$/, "")
}

/**
 * Returns the permission to write to the folders of these files. For a file in the chat's folder, it covers that whole
 * folder. Returns undefined if a file's name begins with a dot: each write then needs permission.
 */
export function permissionForFiles(paths: string[], cwd: string): ChatPermission | undefined {
  const files = paths.map(realTarget)
  if (files.some(path => basename(path).startsWith("."))) return undefined
  const folders = [
    ...new Set(files.map(file => (isRealPathInside(file, cwd) ? realTarget(cwd) : dirname(file)))),
  ]
  const names = folders.map(folder =>
    isPathInside(folder, homedir()) ? `~${folder.slice(homedir().length)}` : folder,
  )
  return {
    keys: folders.map(folder => `write ${folder}`),
    label: `Allow writing in ${names.join(" and ")} in this chat`,
  }
}
