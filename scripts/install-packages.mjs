import { spawnSync } from "node:child_process"
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"
import { canInstallDebianPackages, installDebianPackages } from "./debian-packages.mjs"

/** Tessro's own Node, which the packages bring. */
export const nodeIn = project => join(project, "node_modules/node/bin/node")

/** Installs the packages when the lock file is not the one of the last finished install. */
export function installPackages(project) {
  const lock = readFileSync(join(project, "package-lock.json"), "utf8")
  // Inside node_modules, so that it goes with it; written last, so that a cut-off install does not count.
  const stamp = join(project, "node_modules/.installed-lock.json")
  const isFinished = existsSync(stamp) && readFileSync(stamp, "utf8") === lock
  if (isFinished && existsSync(nodeIn(project))) return true

  console.log("Installing Tessro's packages (npm ci) …")
  rmSync(stamp, { force: true })
  const failure = install(project)
  if (failure) console.error(failure)
  else writeFileSync(stamp, lock)
  return !failure
}

function install(project) {
  // Whoever types "yarn start" or "pnpm start" has the path of that one there, and neither knows "ci".
  const npm = /npm-cli\.c?js$/.test(process.env.npm_execpath ?? "") ? process.env.npm_execpath : undefined
  const ownNode = nodeIn(project)
  // From the second time on it is the "node" of all npm scripts, and npm can't run on what it deletes.
  if (process.execPath === ownNode) return installWith(ownNode, project, npm)
  // npm leaves out, without a word, native parts whose package asks for a newer Node than the one it runs on, and
  // some packages refuse to be installed by it. There npm first gets our own Node, and then runs on that.
  const [major, minor] = process.versions.node.split(".").map(Number)
  const isOld = major < 20 || (major === 20 && minor < 19)
  if (!isOld || !npm) {
    return ci(project, npm ? [process.execPath, npm] : ["npm"], "--include=dev") ?? prepareNode(project)
  }
  return (
    ci(project, [process.execPath, npm], "--omit=dev", "--no-workspaces") ??
    prepareNode(project) ??
    installWith(ownNode, project, npm)
  )
}

/** npm empties its folder first, so the Node on which it runs has to lie elsewhere. */
function installWith(ownNode, project, npm) {
  // Not in the system's temporary folder: on some machines no program may run from there.
  const folder = join(project, "build/node-for-npm")
  // One that was killed can have left its own there, and still run on it.
  rmSync(folder, { recursive: true, force: true })
  try {
    const node = join(folder, "node")
    mkdirSync(folder, { recursive: true })
    copyFileSync(ownNode, node)
    process.env.PATH = `${folder}${delimiter}${process.env.PATH}`
    return ci(project, npm ? [node, npm] : ["npm"], "--include=dev")
  } catch (error) {
    return explain(error.message)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Answers what went wrong, if anything did. */
function ci(project, npm, ...flags) {
  const failure = run(project, npm, "ci", ...flags)
  if (failure || existsSync(nodeIn(project))) return failure
  // A script of its package fetches our Node, and npm's setting "ignore-scripts" forbids it like all others.
  return run(project, npm, "rebuild", "node", "--ignore-scripts=false")
}

function run(project, [program, ...npm], ...command) {
  const quiet = ["--loglevel=error", "--no-audit", "--no-fund", "--fetch-retry-maxtimeout=10000"]
  // Our own Node asks the system for a company's certificate authority only when told to, as Debian's always does.
  // Its warnings of npm's code would hide what npm says.
  const env = { ...process.env, NODE_USE_SYSTEM_CA: "1", NODE_NO_WARNINGS: "1" }
  const result = spawnSync(program, [...npm, ...command, ...quiet], {
    cwd: project,
    encoding: "utf8",
    env,
    stdio: ["ignore", "ignore", "pipe"],
  })
  if (result.status !== 0) return explain(result.error ? result.error.message : result.stderr)
}

/** A bare Debian lacks a library that Node needs. */
function prepareNode(project) {
  const trial = spawnSync(nodeIn(project), ["--version"], { encoding: "utf8" })
  if (!/libatomic/.test(trial.stderr)) return
  if (canInstallDebianPackages()) return installDebianPackages(["libatomic1"])
  // The next npm script would start it before all others, and say nothing of this.
  rmSync(nodeIn(project))
  return 'Tessro needs the system library libatomic. Install it ("sudo apt install libatomic1") and run the command again.'
}

function explain(output) {
  if (/ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|ERR_SOCKET_TIMEOUT/.test(output)) {
    return "Tessro's packages could not be installed: the npm registry cannot be reached. Check the network connection and npm's proxy setting, then run the command again."
  }
  if (/ENOSPC/.test(output)) {
    return "Tessro's packages could not be installed: the disk is full. They need 1 GB. Make room, then run the command again."
  }
  const lines = output
    .split("\n")
    .map(line => line.replace(/^npm (error|ERR!) ?/, "").trim())
    .filter(line => line && !/complete log of this run|^code |^errno |^syscall /.test(line))
  return `Tessro's packages could not be installed. npm says: ${lines.slice(0, 6).join(" ")}`
}
