import { createWorkspaces } from "../sessions/workspaces.ts"
import { keepAsLastGood, refreshConfig } from "../config/config.ts"
import { log } from "../config/log.ts"
import { broadcast, connections, sendEvent } from "./connection.ts"
import { createHttpServer, listen } from "./http.ts"
import { addMethods } from "./methods.ts"
import { removeRuntimeFile, writeRuntimeFile } from "./runtime-file.ts"
import { services } from "./services.ts"
import { acceptSockets } from "./socket.ts"
import { state } from "./state.ts"
import { obeyTestControl } from "./test-hooks.ts"

/** Under the five seconds after which the application ends the program by force, answer included. */
const stopLimitMs = 2500

export async function runServer(port: number, token: string): Promise<number> {
  const server = createHttpServer()
  try {
    state.port = await listen(server, port)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error
    console.error(`Port ${port} is already in use`)
    return 1
  }
  state.token = token
  acceptSockets(server)
  writeRuntimeFile()
  const stopped = waitForStop()
  keepRunningOnFaults()

  // Clients can knock from here on; they are let in once everything below stands.
  keepAsLastGood()
  createWorkspaces()
  for (const service of services) {
    addMethods(service.methods ?? {})
    await service.start?.()
  }
  state.ready = true
  obeyTestControl(server)
  broadcast("gateway.ready")
  process.on("SIGUSR1", () => refreshConfig(true))
  setInterval(refreshConfig, 2000)
  setInterval(() => broadcast("tick"), 30_000)
  log.info(`Ready on port ${state.port}, process ${process.pid}`)

  await stopped
  log.info("Stopping")
  await Promise.race([
    Promise.allSettled(services.map(async service => service.stop?.())),
    new Promise(done => setTimeout(done, stopLimitMs)),
  ])
  for (const { socket } of connections) socket.close(1001, "the gateway stopped")
  removeRuntimeFile()
  return 0
}
