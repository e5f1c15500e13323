#!/usr/bin/env node
// The gateway reloads its settings on this signal. Until it handles the signal, Node would open the debugger.
process.on("SIGUSR1", () => {})

// Hides the token: all users of the machine can read a process's arguments, and could run commands with it.
const { argv } = process
const shown = argv
  .slice(1)
  .map((word, index) =>
    argv[index] === "--token" ? "[hidden]" : word.replace(/^(--token=).*/s, "$1[hidden]"),
  )
if (argv.some(word => word.startsWith("--token"))) process.title = `node ${shown.join(" ")}`

const [major] = process.versions.node.split(".").map(Number)

if (major >= 26) {
  const { main } = await import("./cli/main.ts")
  await main(process.argv.slice(2))
} else {
  await runOnNewerNode()
}

/** The user's own Node may be too old to read TypeScript. The project contains the right one. */
async function runOnNewerNode() {
  const { spawn } = await import("node:child_process")
  const { createRequire } = await import("node:module")
  const { fileURLToPath } = await import("node:url")
  let node
  try {
    const name = process.platform === "win32" ? "node/bin/node.exe" : "node/bin/node"
    node = createRequire(import.meta.url).resolve(name)
  } catch {}
  if (!node || process.env.BRANTLIX_NO_RESPAWN === "1") {
    console.error(`brantlix needs Node 26 or newer, this is ${process.version}`)
    process.exit(1)
  }
  const script = fileURLToPath(import.meta.url)
  const env = { ...process.env, BRANTLIX_NO_RESPAWN: "1" }
  const child = spawn(node, [script, ...process.argv.slice(2)], { stdio: "inherit", env })
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP", "SIGUSR1"])
    process.on(signal, () => child.kill(signal))
  child.on("error", error => {
    console.error(`brantlix could not start ${node}: ${error.message}`)
    process.exit(1)
  })
  child.on("exit", code => process.exit(code ?? 1))
}
