import { spawnSync } from "node:child_process"
import fs, {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { delimiter, dirname, join } from "node:path"
import { canInstallDebianPackages, installDebianPackages } from "./debian-packages.mjs"
import { usersEnvironment } from "./users-environment.mjs"

/** Returns the path of Tessro's own Node, which is one of the packages. */
export const nodeIn = project => join(project, "node_modules/node/bin/node")

/**
 * Installs the packages, unless the last complete installation had the same lock file. Returns false if that fails,
 * after printing the reason.
 */
export function installPackages(project) {
  const lock = readFileSync(join(project, "package-lock.json"), "utf8")
  // Inside node_modules, so that it is deleted with it. Written last, so that an interrupted installation doesn't
  // count.
  const stamp = join(project, "node_modules/.installed-lock.json")
  const isInstalled = () =>
    existsSync(stamp) && readFileSync(stamp, "utf8") === lock && existsSync(nodeIn(project))
  if (isInstalled()) return true

  console.log("Installing Tessro's packages (npm ci) …")
  // Two installations at once would delete each other's files. The lock belongs to this open folder, and ends with this
  // process.
  const opened = openSync(project)
  spawnSync("flock", ["3"], { stdio: ["ignore", "ignore", "ignore", opened] })
  // Not in the system's temporary folder: on some machines, no program may run from there.
  const folder = join(project, "build/node-for-npm")
  try {
    if (isInstalled()) return true
    rmSync(stamp, { force: true })
    const failure = installNode(folder, lock) ?? installWith(folder, project)
    if (failure) console.error(failure)
    else writeFileSync(stamp, lock)
    return !failure
  } catch (error) {
    console.error(explain(error.message, project))
    return false
  } finally {
    rmSync(folder, { recursive: true, force: true })
    closeSync(opened)
  }
}

/**
 * Installs a Node for npm. On an older one, npm silently leaves out native parts whose package requires a newer one,
 * and some packages refuse to be installed. The one in node_modules can't run npm either: npm deletes it first.
 */
function installNode(folder, lock) {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  const { version } = JSON.parse(lock).packages["node_modules/node"]
  const wanted = { dependencies: { node: version }, allowScripts: { node: true } }
  writeFileSync(join(folder, "package.json"), JSON.stringify(wanted))
  // The package downloads Node with an install script, which npm's setting "ignore-scripts" would prevent.
  const failure = npm(folder, process.execPath, "install", "--ignore-scripts=false", "--no-package-lock")
  return failure ?? prepareNode(nodeIn(folder))
}

/** Installs the project's packages with the Node in `folder`. Returns what went wrong, or undefined. */
function installWith(folder, project) {
  const failure = npm(project, nodeIn(folder), "ci", "--include=dev")
  if (failure || existsSync(nodeIn(project))) return failure
  mkdirSync(dirname(nodeIn(project)), { recursive: true })
  renameSync(nodeIn(folder), nodeIn(project))
}

/** Runs an npm command. Returns what went wrong, or undefined. */
function npm(cwd, node, ...command) {
  // After "yarn start" or "pnpm start", this is the path of that program, and the environment contains its settings.
  const { npm_execpath = "" } = process.env
  const isNpm = /npm-cli\.c?js$/.test(npm_execpath)
  const env = isNpm ? process.env : usersEnvironment()
  const quiet = ["--loglevel=error", "--no-audit", "--no-fund", "--fetch-retry-maxtimeout=10000"]
  const [program, ...args] = [...(isNpm ? [node, npm_execpath] : ["npm"]), ...command, ...quiet]
  const { status, error, stderr } = spawnSync(program, args, {
    cwd,
    encoding: "utf8",
    env: {
      ...env,
      PATH: `${dirname(node)}${delimiter}${env.PATH}`,
      // Only Debian's Node uses the system's certificates, which may include a company's authority. Newer versions of
      // other builds do so with the first variable, older ones read the file in the second.
      NODE_USE_SYSTEM_CA: "1",
      NODE_EXTRA_CA_CERTS: env.NODE_EXTRA_CA_CERTS ?? "/etc/ssl/certs/ca-certificates.crt",
      // Node's warnings about npm's code would hide npm's own messages.
      NODE_NO_WARNINGS: "1",
    },
    stdio: ["ignore", "ignore", "pipe"],
  })
  if (status !== 0) return explain(error ? error.message : stderr, cwd)
}

/** Installs a library that Node needs, and that a minimal Debian lacks. Returns what went wrong, or undefined. */
function prepareNode(node) {
  const trial = spawnSync(node, ["--version"], { encoding: "utf8" })
  if (!/libatomic/.test(trial.stderr)) return
  if (canInstallDebianPackages()) return installDebianPackages(["libatomic1"])
  return 'Tessro needs the system library libatomic. Install it ("sudo apt install libatomic1") and run the command again.'
}

/** Returns a message for the user, from npm's error output. */
function explain(output, folder) {
  const failed = "Tessro's packages could not be installed:"
  if (/ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|ERR_SOCKET_TIMEOUT/.test(output)) {
    return `${failed} the npm registry cannot be reached. Check the network connection and npm's proxy setting, then run the command again.`
  }
  // On a full disk, npm silently leaves files empty, and fails on them later. Node 18.0 has no `statfsSync`.
  const { bavail, bsize } = fs.statfsSync?.(folder) ?? {}
  if (/ENOSPC/.test(output) || bavail * bsize < 1e9) {
    return `${failed} the disk has too little room. They need 1.5 GB. Make room, then run the command again.`
  }
  const lines = output
    .split("\n")
    .map(line => line.replace(/^npm (error|ERR!) ?/, "").trim())
    .filter(line => line && !/complete log of this run|^code |^errno |^syscall /.test(line))
  return `${failed} ${lines.slice(0, 6).join(" ")}`
}
