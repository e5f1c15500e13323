import type { Server } from "node:http"
import { type TestControl, testControl } from "../config/test-control.ts"
import { broadcast, connections } from "./connection.ts"
import { state } from "./state.ts"

/** What a test asks for while the program runs, without a call of its own. */
export function obeyTestControl(server: Server) {
  if (!process.env.BRANTLIX_TEST_CONTROL) return
  const sent = new Set<string>()
  let restarted = false
  setInterval(() => {
    const control = testControl()
    if (connections.size) sendNewEvents(control.events ?? [], sent)
    if (control.restartInPlace && !restarted) restartInPlace(server)
    restarted = control.restartInPlace === true
  }, 100)
}

function sendNewEvents(events: NonNullable<TestControl["events"]>, sent: Set<string>) {
  for (const [index, { event, payload }] of events.entries()) {
    const key = JSON.stringify([index, event, payload])
    if (!sent.has(key)) broadcast(event, payload)
    sent.add(key)
  }
}

function restartInPlace(server: Server) {
  server.close()
  for (const { socket } of connections) socket.close(1012, "restarting")
  setTimeout(() => server.listen(state.port, "127.0.0.1"), 2000)
}
