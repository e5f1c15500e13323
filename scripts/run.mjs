// The entry of every npm script. It runs before any package is installed, on whatever Node the machine has: plain
// JavaScript, nothing newer than Node 18.
import { spawn } from "node:child_process"
import { constants } from "node:os"
import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { installPackages, nodeIn } from "./install-packages.mjs"
import { usersEnvironment } from "./users-environment.mjs"

const project = dirname(dirname(fileURLToPath(import.meta.url)))
const [command, ...rest] = process.argv.slice(2)
// Read before the installation: the npm process with this environment may have ended by the end of it.
const env = command === "start" ? usersEnvironment() : process.env

if (!installPackages(project)) process.exit(1)

const node = nodeIn(project)
// Uses the system's certificates, which may include a company's authority.
const options = command === "start" ? ["--use-system-ca"] : []
// In a process group of its own. Otherwise, Ctrl+C would reach the command twice, from the terminal and from npm.
const child = spawn(node, [...options, join(project, "scripts", `${command}.ts`), ...rest], {
  // Node's compile cache. Without it, the window opens a tenth of a second later.
  env: { NODE_COMPILE_CACHE: join(project, "build/compile-cache"), ...env },
  stdio: "inherit",
  detached: true,
})

for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
  let forwarded = false
  process.on(signal, () => {
    if (!forwarded) child.kill(signal)
    forwarded = true
  })
}
child.on("error", error => {
  console.error(`Node could not be started from ${node}: ${error.message}`)
  process.exit(1)
})
child.on("exit", (code, signal) => process.exit(code ?? 128 + constants.signals[signal]))
