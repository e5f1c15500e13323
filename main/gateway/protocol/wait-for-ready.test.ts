/*
 * Runs a local WebSocket server that closes the first connection and greets the second, to show
 * that the first output cuts the wait short.
 */
import { once } from "node:events"
import type { AddressInfo } from "node:net"
import { test } from "vitest"
import { WebSocketServer } from "ws"
import { waitForGatewayReady } from "./wait-for-ready.ts"

test("readiness is checked again immediately after the gateway's first output", async () => {
  const gateway = new WebSocketServer({ port: 0, host: "127.0.0.1" })
  await once(gateway, "listening")
  const { port } = gateway.address() as AddressInfo
  const greet = (isReady: boolean) =>
    gateway.once("connection", socket =>
      isReady ? socket.send('{"type":"event","event":"connect.challenge"}') : socket.close(),
    )
  greet(false)
  const firstOutput = Promise.withResolvers<string>()
  // With an interval of an hour, only the output can bring about the second probe in time.
  const ready = waitForGatewayReady({
    port,
    getProcessExitCode: () => null,
    intervalMs: 3_600_000,
    firstOutput: firstOutput.promise,
  })
  // The first connection must have come before the next handler is added, or both handlers would
  // run for it.
  await once(gateway, "connection")
  greet(true)
  firstOutput.resolve("Listening")
  await ready
  gateway.close()
})
