import { spawn } from "node:child_process"
import { homedir } from "node:os"
import { delimiter } from "node:path"
import { log } from "../core/log.ts"
import { endGroup } from "./process-groups.ts"

/** What the user's files for the shell do may take a while, or wait for an answer. */
const longestMs = 10_000
/** Of no terminal in a window: a session that was started on the console keeps "linux". */
const noTerminal = [undefined, "", "linux"]
/** Each command has its own. */
const ofEachCommand = ["_", "OLDPWD", "PWD", "SHLVL", "TERM"]
/** For any shell, csh and fish too. Two zeros part the variables from what those files print. */
const tell = `/bin/sh -c 'printf "\\0\\0"; env -0'`
/** As in a terminal, but nobody is there: tmux doesn't take the shell's place, and no window asks for a password. */
const inTerminal = { TERM: "xterm-256color", TMUX: ",", SSH_ASKPASS_REQUIRE: "never" }

let told: Promise<NodeJS.ProcessEnv> | undefined

/**
 * What the user's shell sets in a terminal, such as the folders of nvm, pyenv or conda: `~/.bashrc` and `~/.zshrc` are
 * read there alone, and who starts Tessro from the desktop's menu has nothing of it. Terminals set TERM.
 */
export function terminalEnvironment(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  const shell = process.env.SHELL
  if (!noTerminal.includes(process.env.TERM) || !shell || process.platform === "win32")
    return Promise.resolve({})
  const given = { ...env, ...inTerminal }
  told ??= askShell(shell, given).then(answer => changes(answer, given))
  return told
}

function changes(answer: string, given: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const variables = answer.split("\0\0")[1]
  if (!variables) {
    log.error("Commands know nothing of ~/.bashrc or the like: the shell that reads it told no variables")
    return {}
  }
  const all = variables.split("\0").map(line => /^([^=]+)=(.*)$/s.exec(line)?.slice(1) ?? [])
  const changed: NodeJS.ProcessEnv = Object.fromEntries(
    all.filter(([name, value]) => name && value !== given[name] && !ofEachCommand.includes(name)),
  )
  // A path that was written anew lacks the folder of the programs that come with Tessro.
  if (changed.PATH && given.PATH)
    changed.PATH = [...new Set([changed.PATH, given.PATH].join(delimiter).split(delimiter))].join(delimiter)
  return changed
}

/** All that it prints, until it ends or takes too long. */
const askShell = (shell: string, env: NodeJS.ProcessEnv) =>
  new Promise<string>(resolve => {
    // No command of an agent: what those files start, such as a key agent or tmux, is the user's and outlives Tessro.
    const child = spawn(shell, ["-i", "-c", tell], {
      cwd: homedir(),
      env,
      detached: true,
      stdio: ["ignore", "pipe", "ignore"],
    })
    let text = ""
    child.stdout.setEncoding("utf8").on("data", part => {
      text += part
    })
    const finish = () => {
      clearTimeout(timer)
      resolve(text)
      child.stdout.destroy()
    }
    const timer = setTimeout(() => {
      finish()
      if (child.pid) endGroup(child.pid).catch(() => {})
    }, longestMs)
    child.once("error", finish)
    child.once("close", finish)
    // What they leave in the background may hold the output open.
    child.once("exit", () => setTimeout(finish, 300))
  })
