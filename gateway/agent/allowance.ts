import { existsSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, join } from "node:path"
import { realTarget } from "../config/real-target.ts"
import type { ToolCall } from "../protocol/run-events.ts"
import { resolvePath } from "../tools/paths.ts"

/** What the user can allow for the rest of a chat: what the question shows, and nothing beyond it. */
export type Allowance = {
  /** All of them have to be allowed already for the call to run without a question. */
  keys: string[]
  /** Stands on the button. */
  name: string
}

/** Subcommands that can be allowed with any arguments. */
const subcommands: Record<string, string[]> = {
  git: ["status", "diff", "log", "add", "commit"],
  npm: ["test", "run"],
  pnpm: ["test", "run"],
  yarn: ["test", "run"],
  cargo: ["build", "test"],
  go: ["build", "test"],
}

/** Whatever lets a shell do more than start one program with its arguments. */
const shellSyntax = /[;&|<>$`()\p{Cc}\u2028\u2029]/u

/** Of a program, a subcommand and a script's name; nothing when only the very same text can be allowed. */
export function knownSubcommand(command: string): string | undefined {
  if (shellSyntax.test(command)) return undefined
  const [program = "", subcommand = "", script = ""] = command.trim().split(/ +/)
  if (!Object.hasOwn(subcommands, program) || !subcommands[program]!.includes(subcommand)) return undefined
  if (doesMore(`${program} ${subcommand}`, command)) return undefined
  if (subcommand !== "run") return `${program} ${subcommand}`
  return /^\w[\w:./@-]*$/.test(script) ? `${program} run ${script}` : undefined
}

/** Options with which a subcommand does more than its name says: writes any file, or starts any program. */
const options: Record<string, RegExp> = {
  "git diff": /--outp/,
  "git log": /--outp/,
  "go build": /-toolexec/,
  "go test": /-(tool)?exec/,
}

/** The shell can put an option together from quotes, braces and file names. */
const madeByShell = /(^| )(-[^ ]*)?[*?[{]/

function doesMore(subcommand: string, command: string): boolean {
  const words = command.replace(/["'\\]/g, "")
  return Boolean(options[subcommand]?.test(words)) || (subcommand in options && madeByShell.test(words))
}

/** For a call that needs the user's word whatever it is about. */
export function allowanceFor({ kind, name, input }: ToolCall, cwd: string): Allowance {
  const { command, cwd: folder = "." } = input
  if (kind !== "execute" || typeof command !== "string") {
    return { keys: [`${name} ${JSON.stringify(input)}`], name: "Allow this in this chat" }
  }
  const known = knownSubcommand(command)
  const place = resolvePath(String(folder), cwd)
  return {
    keys: [JSON.stringify([place, known ? "any arguments" : "same text", known ?? command])],
    name: `Allow ${known ?? "this command"} in this chat`,
  }
}

/** For writing files; nothing when each time has to be asked. */
export function allowanceForFiles(paths: string[]): Allowance | undefined {
  const files = paths.map(realTarget)
  if (files.some(path => basename(path).startsWith(".")) || paths.some(runsByItself)) return undefined
  const folders = [...new Set(files.map(file => dirname(file)))]
  const names = folders.map(folder =>
    isOrBelow(homedir(), folder) ? `~${folder.slice(homedir().length)}` : folder,
  )
  return {
    keys: folders.map(folder => `write ${folder}`),
    name: `Allow writing in ${names.join(" and ")} in this chat`,
  }
}

const isOrBelow = (folder: string, path: string) => path === folder || path.startsWith(`${folder}/`)

/** What stands in a repository's own files is run by the next git command, whoever gives it. */
export const runsByItself = (path: string) => [path, realTarget(path)].some(isOfRepository)

/** Mostly they are in `.git`. But git takes any folder with a HEAD for a repository, also the one that it works in. */
function isOfRepository(path: string): boolean {
  if (path.split(/[/\\]/).some(part => part.toLowerCase() === ".git")) return true
  const [name, folder] = [basename(path).toLowerCase(), dirname(path)]
  const repository = basename(folder).toLowerCase() === "hooks" ? dirname(folder) : folder
  const canRun = repository !== folder || /^config(\.worktree)?$/.test(name)
  return name === "head" || (canRun && existsSync(join(repository, "HEAD")))
}
