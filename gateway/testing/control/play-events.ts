/*
 * Checks the control file every 100 ms, broadcasts events not yet sent and restarts the listening
 * server on request.
 */
import { Server } from "node:net"
import { broadcast, connections } from "../../server/connection.ts"
import { serverState } from "../../server/server-state.ts"
import { type TestControl, testControl } from "./test-control.ts"

/** Polls the control file for `events` to emit and for `restartInPlace`. */
export function playEvents() {
  // Must run before the server listens, because the server is only known from its call of
  // `listen`.
  const findServer = watchServer()
  const sent = new Set<string>()
  let restarted = false
  setInterval(() => {
    const control = testControl()
    if (connections.size) sendNewEvents(control.events ?? [], sent)
    const server = findServer()
    if (server && control.restartInPlace && !restarted) restartInPlace(server)
    // Cleared once the flag is off, so setting it again restarts again.
    restarted = control.restartInPlace === true
  }, 100)
}

function watchServer() {
  const { listen } = Server.prototype
  let listening: Server | undefined
  Server.prototype.listen = function (this: Server, ...args: unknown[]) {
    listening = this
    return Reflect.apply(listen, this, args)
  }
  return () => listening
}

function sendNewEvents(events: NonNullable<TestControl["events"]>, sent: Set<string>) {
  for (const [index, { event, payload }] of events.entries()) {
    // With the index in the key, two equal entries are both sent. An entry that moves to another
    // index is sent again.
    const key = JSON.stringify([index, event, payload])
    if (!sent.has(key)) broadcast(event, payload)
    sent.add(key)
  }
}

function restartInPlace(server: Server) {
  server.close()
  for (const { socket } of connections) socket.close(1012, "restarting")
  // Uses the same port, so that clients can reconnect to the address they know.
  setTimeout(() => server.listen(serverState.port, "127.0.0.1"), 2000)
}
