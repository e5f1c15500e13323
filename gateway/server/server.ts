import { setTimeout as wait } from "node:timers/promises"
import { currentRun, stopRun } from "../agent/active-run.ts"
import { keepLastGood, onConfigChange, refreshConfig } from "../config/config.ts"
import { log } from "../core/log.ts"
import { createWorkspaces } from "../sessions/workspaces.ts"
import { broadcast, connections } from "./connection.ts"
import { createHttpServer, listen } from "./http.ts"
import { addMethods } from "./methods.ts"
import { removeRuntimeFile, writeRuntimeFile } from "./runtime-file.ts"
import { serverState } from "./server-state.ts"
import { services } from "./services.ts"
import { acceptSockets } from "./socket.ts"
import { stopOnSignals, stopRequested } from "./stop.ts"

/** Milliseconds. The application kills the gateway a few seconds after asking it to stop. */
const stopLimitMs = 2500

/** Runs the gateway until it is told to stop, and returns the exit code. */
export async function runServer(port: number, token: string): Promise<number> {
  const server = createHttpServer()
  try {
    serverState.port = await listen(server, port)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error
    console.error(`Port ${port} is already in use`)
    return 1
  }
  serverState.token = token
  acceptSockets(server)
  // The first output: with it, the application checks immediately whether the gateway is ready, instead of at the next
  // interval.
  process.stdout.write(`Listening on port ${serverState.port}\n`)
  stopOnSignals()
  for (const fault of ["unhandledRejection", "uncaughtException"]) {
    process.on(fault, reason => {
      const error = reason instanceof Error ? reason : new Error(String(reason))
      log.error(`${fault}: ${error.stack}`)
      const run = currentRun.getStore()
      if (run) stopRun(run, error)
    })
  }
  await attempt("run/gateway.json", writeRuntimeFile)
  // Clients can already connect, but are only accepted once everything has started.
  await Promise.race([startWork(), stopRequested])
  await stopRequested
  await endWork()
  // A search on a disconnected network drive can keep this process alive for days, and the next one needs the port.
  server.close()
  return 0
}

async function startWork() {
  // Registers the methods first, so that early clients are told to retry, even while a network drive with an agent's
  // folder is being checked.
  for (const { methods = {} } of services) addMethods(methods)
  await followConfig()
  onConfigChange(followConfig)
  for (const service of services) await attempt(service.name, service.start)
  serverState.ready = true
  process.on("SIGUSR1", () => refreshConfig(true))
  setInterval(refreshConfig, 2000)
  setInterval(() => broadcast("tick"), 30_000)
  log.info(`Ready on port ${serverState.port}, process ${process.pid}`)
  for (const service of services) await attempt(service.name, service.ready)
}

async function followConfig() {
  await attempt("last good settings", keepLastGood)
  await attempt("workspaces", createWorkspaces)
}

async function endWork() {
  log.info("Stopping")
  const stops = services.map(service => attempt(service.name, service.stop))
  await Promise.race([Promise.all(stops), wait(stopLimitMs)])
  for (const { socket } of connections) socket.close(1001, "the gateway stopped")
  removeRuntimeFile()
  await wait(100)
}

/** Logs an error instead of throwing, so that the other parts still start or stop. */
async function attempt(name: string, work?: () => Promise<void> | void) {
  try {
    await work?.()
  } catch (error) {
    log.error(`${name}: ${error instanceof Error ? error.stack : error}`)
    // The messengers mute `console`, so this writes to stderr directly.
    process.stderr.write(`${name}: ${error instanceof Error ? error.message : error}\n`)
  }
}
