import { spawnSync } from "node:child_process"
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"

/** Installs the packages when the lock file is not the one of the last finished install. */
export function installPackages(project) {
  const lock = readFileSync(join(project, "package-lock.json"), "utf8")
  // Inside node_modules, so that it goes with it; written last, so that a cut-off install does not count.
  const stamp = join(project, "node_modules/.installed-lock.json")
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === lock) return true

  console.log("Installing Tessro's packages (npm ci) …")
  rmSync(stamp, { force: true })
  const flags = [
    "--include=dev",
    "--loglevel=error",
    "--no-audit",
    "--no-fund",
    "--fetch-retry-maxtimeout=10000",
  ]
  const npm = process.env.npm_execpath
  const [program, args] = npm && /\.c?js$/.test(npm) ? [process.execPath, [npm]] : ["npm", []]
  const result = spawnSync(program, [...args, "ci", ...flags], {
    cwd: project,
    encoding: "utf8",
    stdio: ["ignore", "ignore", "pipe"],
    shell: process.platform === "win32",
  })
  if (result.status === 0) {
    writeFileSync(stamp, lock)
    return true
  }
  console.error(explain(result.error ? result.error.message : result.stderr))
  return false
}

function explain(output) {
  if (/ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|ERR_SOCKET_TIMEOUT/.test(output)) {
    return "Tessro's packages could not be installed: the npm registry cannot be reached. Check the network connection and npm's proxy setting, then run the command again."
  }
  const lines = output
    .split("\n")
    .map(line => line.replace(/^npm (error|ERR!) ?/, "").trim())
    .filter(line => line && !/complete log of this run|^code |^errno |^syscall /.test(line))
  return `Tessro's packages could not be installed. npm says: ${lines.slice(0, 4).join(" ")}`
}
