import { readFileSync, readlinkSync, realpathSync } from "node:fs"
import { delimiter } from "node:path"

/**
 * The environment of the terminal in which npm was started. npm adds our Node, our tools and much else, and the
 * commands of the agents would find all of it.
 */
export const usersEnvironment = () => withoutAdditions(givenToNpm() ?? process.env)

/** Only Linux tells it, and only while npm still runs. */
function givenToNpm() {
  const { npm_node_execpath, npm_lifecycle_script } = process.env
  if (!npm_lifecycle_script) return
  try {
    const parent = `/proc/${process.ppid}`
    const entries = readFileSync(`${parent}/environ`, "utf8").split("\0").filter(Boolean)
    const env = Object.fromEntries(entries.map(entry => entry.split(/=(.*)/s, 2)))
    // A program that npm runs has the same script. What that one hands on is meant to be so.
    const isNpm = env.npm_lifecycle_script !== npm_lifecycle_script
    if (isNpm && readlinkSync(`${parent}/exe`) === realpathSync(npm_node_execpath)) return env
  } catch {}
}

/** What npm is known to add, also when one has started another. */
function withoutAdditions({ ...env }) {
  if (!env.npm_lifecycle_script) return env
  for (const name of Object.keys(env)) {
    if (/^(npm_.*|INIT_CWD|NODE|COLOR)$/.test(name)) delete env[name]
    if (/^path$/i.test(name)) env[name] = env[name].split(delimiter).filter(isUsers).join(delimiter)
  }
  return env
}

const isUsers = folder => !/[\\/](node_modules[\\/]\.bin|node-gyp-bin)$/.test(folder)
