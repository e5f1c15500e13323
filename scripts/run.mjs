// The entry of every npm script. It runs before any package exists, on whatever Node the machine has:
// plain JavaScript, nothing newer than Node 18.
import { spawn } from "node:child_process"
import { constants } from "node:os"
import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { installPackages, nodeIn } from "./install-packages.mjs"
import { usersEnvironment } from "./users-environment.mjs"

const project = dirname(dirname(fileURLToPath(import.meta.url)))
const [command, ...rest] = process.argv.slice(2)
// Read at once: who started this can be gone when the packages are there.
const env = command === "start" ? usersEnvironment() : process.env

if (!installPackages(project)) process.exit(1)

const node = nodeIn(project)
// A company's certificate authority is known to the system, and Node asks that only when told to.
const options = command === "start" ? ["--use-system-ca"] : []
// A process group of its own: Ctrl+C would otherwise reach the command twice, from the terminal and from npm.
const child = spawn(node, [...options, join(project, "scripts", `${command}.ts`), ...rest], {
  // Node keeps what it compiled. Without that, the window comes a tenth of a second later.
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
