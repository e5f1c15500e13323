import { spawn } from "node:child_process"
import { stat } from "node:fs/promises"
import { homedir } from "node:os"
import { delimiter, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { requireResponsiveDrive } from "../core/files/network-drives.ts"
import { log } from "../core/log.ts"
import { endGroup } from "./process-groups.ts"

/** Milliseconds. The user's shell files may take a while, or a password manager in them asks for its passphrase. */
const shellTimeoutMs = 300_000
/** Milliseconds that commands wait for the shell. Later commands get its variables as soon as it has printed them. */
const waitMs = 30_000
/** The values of TERM outside a terminal window. A session that was started on the console keeps "linux". */
const noTerminal = [undefined, "", "linux"]
/** Variables that each command has for itself. */
const ofEachCommand = ["_", "OLDPWD", "PWD", "SHLVL", "TERM"]
/**
 * Prints the environment from any shell, csh and fish included. Two zero bytes separate it from what the user's shell
 * files print.
 */
const printCommand = `/bin/sh -c 'printf "\\0\\0"; env -0'`
/**
 * Pretends to be a terminal, but one without a user: tmux doesn't replace the shell, and no window asks for a password.
 */
const inTerminal = { TERM: "xterm-256color", TMUX: ",", SSH_ASKPASS_REQUIRE: "never" }

/** In the home folder. Installers such as those of SDKMAN, bun and Rust add a line to these files. */
const shellFiles = [".bashrc", ".zshenv", ".zshrc", ".config/fish/config.fish", ".config/fish/conf.d"]

type Variables = Promise<NodeJS.ProcessEnv>
/** What the shell has printed, or will print. Outdated as soon as one of `shellFiles` has changed. */
let cached: { fileTimes: string; variables: Variables; timeout: Variables } | undefined

/**
 * Returns the variables that the user's shell sets in a terminal, such as the folders of nvm, pyenv or conda.
 * `~/.bashrc` and `~/.zshrc` are only read there, so Tessro lacks them if it was started from the desktop's menu.
 * Returns {} if it was started in a terminal, which sets TERM.
 */
export async function terminalEnvironment(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  const shell = process.env.SHELL
  if (!noTerminal.includes(process.env.TERM) || !shell || process.platform === "win32") return {}
  const given = { ...env, ...inTerminal }
  const fileTimes = (await Promise.all(shellFiles.map(changeTime))).join()
  // Starts the shell again after a change: Tessro can run for weeks, and a new terminal would have the new variables.
  if (cached?.fileTimes !== fileTimes)
    cached = {
      fileTimes,
      variables: runShell(shell, given).then(output => changedVariables(output, given)),
      timeout: sleep(waitMs, {}, { ref: false }),
    }
  return Promise.race([cached.variables, cached.timeout])
}

/** Returns undefined if the file is missing or can't be read: after `sudo fish`, some folders belong to root. */
async function changeTime(name: string): Promise<number | undefined> {
  const path = join(homedir(), name)
  try {
    // It can be a link into dotfiles on another drive.
    await requireResponsiveDrive(path)
    return (await stat(path)).mtimeMs
  } catch {
    return undefined
  }
}

function changedVariables(output: string, given: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const variables = output.split("\0\0")[1]
  if (!variables) {
    log.error("Commands lack the variables of ~/.bashrc and the like: the shell has printed none")
    return {}
  }
  const all = variables.split("\0").map(line => /^([^=]+)=(.*)$/s.exec(line)?.slice(1) ?? [])
  const changed: NodeJS.ProcessEnv = Object.fromEntries(
    all.filter(([name, value]) => name && value !== given[name] && !ofEachCommand.includes(name)),
  )
  // If the shell files have replaced PATH, it lacks the folder of the programs that come with Tessro.
  if (changed.PATH && given.PATH)
    changed.PATH = [...new Set([changed.PATH, given.PATH].join(delimiter).split(delimiter))].join(delimiter)
  return changed
}

/** Resolves with everything that the shell prints, until it ends or the time is up. */
const runShell = (shell: string, env: NodeJS.ProcessEnv) =>
  new Promise<string>(resolve => {
    // Not started as an agent's command: what the shell files start, such as a key agent or tmux, belongs to the user
    // and outlives Tessro.
    const child = spawn(shell, ["-i", "-c", printCommand], {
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
      // The user was away: the next command starts the shell again.
      cached = undefined
      if (child.pid) endGroup(child.pid).catch(() => {})
    }, shellTimeoutMs)
    child.once("error", finish)
    child.once("close", finish)
    // What the shell files have left in the background can keep the output open.
    child.once("exit", () => setTimeout(finish, 300))
  })
