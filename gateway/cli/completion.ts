import { appendFileSync, mkdirSync } from "node:fs"
import { homedir } from "node:os"
import { dirname, join } from "node:path"
import { parseArgs } from "node:util"
import { readTextIfExists } from "../core/files/edit-json-file.ts"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { statePath } from "../core/paths.ts"
import { type Commands, quoteForShell, scripts } from "./completion-scripts.ts"

type Shell = keyof typeof scripts

const profiles: Record<Shell, string> = {
  bash: ".bashrc",
  zsh: ".zshrc",
  fish: ".config/fish/config.fish",
}

/** Writes the completion scripts, and lets the user's shell read them if asked to. Returns the exit code. */
export function completion(args: string[], commands: Commands): number {
  const { values } = parseArgs({
    args,
    options: {
      "write-state": { type: "boolean" },
      install: { type: "boolean" },
      yes: { type: "boolean", short: "y" },
    },
  })
  if (!values["write-state"] && !values.install) {
    console.error("Say what to do: --write-state writes the scripts, --install -y has your shell read them")
    return 2
  }
  for (const [shell, scriptFor] of Object.entries(scripts))
    replacePrivateFile(scriptFile(shell as Shell), scriptFor(commands))
  if (values.install) install(shellToComplete(), values.yes)
  return 0
}

const scriptFile = (shell: Shell) => statePath("completion", `brantlix.${shell}`)

/** Returns the user's shell if there is a script for it, otherwise bash. */
function shellToComplete(): Shell {
  const name = process.env.SHELL ?? ""
  return (["zsh", "fish"] as const).find(shell => name.includes(shell)) ?? "bash"
}

function install(shell: Shell, mayWrite = false) {
  const profile = join(homedir(), profiles[shell])
  const line = lineFor(shell)
  const text = readTextIfExists(profile) ?? ""
  // A commented-out line counts, too: the user has disabled completion and doesn't want it back.
  if (text.includes(line)) return console.log(`${profile} has the line already`)
  if (!mayWrite) return console.log(`Add this line to ${profile}, or have it added with -y:\n${line}`)
  mkdirSync(dirname(profile), { recursive: true })
  // Appends instead of rewriting the file, since the user may be editing it.
  appendFileSync(profile, `${text && !text.endsWith("\n") ? "\n" : ""}${line}\n`)
  console.log(`Added to ${profile}: open a new shell to use it`)
}

/** Returns the line for the shell's profile. It does nothing, without an error, if the script is deleted. */
function lineFor(shell: Shell) {
  const file = scriptFile(shell)
  if (shell !== "fish") {
    return `if [ -r ${quoteForShell(file)} ]; then . ${quoteForShell(file)}; fi`
  }
  const quoted = `'${file.replace(/[\\']/g, "\\$&")}'`
  return `if test -r ${quoted}; source ${quoted}; end`
}
