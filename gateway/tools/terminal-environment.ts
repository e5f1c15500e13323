import { spawn } from "node:child_process"
import { homedir } from "node:os"
import type { Readable } from "node:stream"
import { endGroup } from "./process-groups.ts"

/** What the user's files for the shell do may take a while, or wait for an answer. */
const longestMs = 10_000
/** Each command has its own. */
const ofEachCommand = ["_", "OLDPWD", "PWD", "SHLVL", "TERM"]
/** For any shell, csh and fish too. */
const tell = "exec /bin/sh -c 'env -0 >&3'"

let told: Promise<NodeJS.ProcessEnv> | undefined

/**
 * What the user's shell sets in a terminal, such as the folders of nvm, pyenv or conda: `~/.bashrc` and `~/.zshrc` are
 * read there alone, and who starts Tessro from the desktop's menu has nothing of it. Terminals set TERM.
 */
export function terminalEnvironment(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  const shell = process.env.SHELL
  if (process.env.TERM || !shell || process.platform === "win32") return Promise.resolve({})
  told ??= askShell(shell, env).then(text => {
    const all = text.split("\0").map(line => [line.split("=", 1)[0]!, line.slice(line.indexOf("=") + 1)])
    return Object.fromEntries(all.filter(([name]) => name && !ofEachCommand.includes(name)))
  })
  return told
}

/** Nothing when it doesn't tell. */
const askShell = (shell: string, env: NodeJS.ProcessEnv) =>
  new Promise<string>(resolve => {
    // No command of an agent: what those files start, such as a key agent or tmux, is the user's and outlives Tessro.
    const child = spawn(shell, ["-i", "-c", tell], {
      cwd: homedir(),
      env,
      detached: true,
      stdio: ["ignore", "ignore", "ignore", "pipe"],
    })
    const answer = child.stdio[3] as Readable
    let text = ""
    answer.setEncoding("utf8").on("data", part => {
      text += part
    })
    const finish = () => {
      clearTimeout(timer)
      resolve(text)
      answer.destroy()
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
