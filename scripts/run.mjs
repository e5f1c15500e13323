// The entry of every npm script. It runs before any package exists, on whatever Node the machine has:
// plain JavaScript, nothing newer than Node 18.
import { spawn } from "node:child_process"
import { readFileSync } from "node:fs"
import { constants } from "node:os"
import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { installPackages, nodeIn } from "./install-packages.mjs"

const project = dirname(dirname(fileURLToPath(import.meta.url)))
const [command, ...rest] = process.argv.slice(2)

if (!installPackages(project)) process.exit(1)

/** npm adds our Node, our tools and much else, which the agents' commands would find. What it was given is the user's. */
function ownEnvironment() {
  if (command !== "start" || !process.env.npm_lifecycle_event) return process.env
  try {
    const entries = readFileSync(`/proc/${process.ppid}/environ`, "utf8").split("\0").filter(Boolean)
    return Object.fromEntries(entries.map(entry => entry.split(/=(.*)/s, 2)))
  } catch {
    return process.env
  }
}

const node = nodeIn(project)
// A process group of its own: Ctrl+C would otherwise reach the command twice, from the terminal and from npm.
const child = spawn(node, [join(project, "scripts", `${command}.ts`), ...rest], {
  // Node keeps what it compiled. Without that, the window comes a tenth of a second later.
  env: { NODE_COMPILE_CACHE: join(project, "build/compile-cache"), ...ownEnvironment() },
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
