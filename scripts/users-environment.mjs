import { readFileSync, readlinkSync, realpathSync } from "node:fs"
import { delimiter } from "node:path"

/**
 * Returns the environment of the terminal in which npm was started. npm adds Tessro's Node, its tools and much else,
 * which the agents' commands would find.
 */
export const usersEnvironment = () => withoutAdditions(npmEnvironment() ?? process.env)

/** Returns the environment of the npm process. This needs Linux, and npm has to be running still. */
function npmEnvironment() {
  const { npm_node_execpath, npm_lifecycle_script } = process.env
  if (!npm_lifecycle_script) return
  try {
    const parent = `/proc/${process.ppid}`
    const entries = readFileSync(`${parent}/environ`, "utf8").split("\0").filter(Boolean)
    const env = Object.fromEntries(entries.map(entry => entry.split(/=(.*)/s, 2)))
    // If the parent has the same script, it is not npm itself, but a program that npm has started. What that program
    // adds is intended.
    const isNpm = env.npm_lifecycle_script !== npm_lifecycle_script
    if (isNpm && readlinkSync(`${parent}/exe`) === realpathSync(npm_node_execpath)) return env
  } catch {}
}

/** Removes what npm is known to add, even if one npm has started another. */
function withoutAdditions({ ...env }) {
  if (!env.npm_lifecycle_script) return env
  for (const name of Object.keys(env)) {
    if (/^(npm_.*|INIT_CWD|NODE|COLOR)$/.test(name)) delete env[name]
    if (/^path$/i.test(name)) env[name] = env[name].split(delimiter).filter(isUsers).join(delimiter)
  }
  return env
}

const isUsers = folder => !/[\\/](node_modules[\\/]\.bin|node-gyp-bin)$/.test(folder)
