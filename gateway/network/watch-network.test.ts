import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { request } from "undici"
import { expect, onTestFinished, test, vi } from "vitest"
import { proxyAgent } from "../../model-proxy/proxy-agent.ts"
import { renewStaleConnections } from "./stale-connections.ts"

const addresses = vi.hoisted(() => ["192.0.2.1"])
const sleep = vi.hoisted(() => ({ seconds: 0 }))
vi.mock("node:os", async original => {
  const os = await original<typeof import("node:os")>()
  return {
    ...os,
    networkInterfaces: () => ({ wifi: addresses.map(address => ({ address })) }),
    uptime: () => os.uptime() + sleep.seconds,
  }
})

test.each([
  [
    "the gateway",
    async (url: string) => {
      renewStaleConnections()
      return (await fetch(url)).text()
    },
  ],
  ["the model proxy", async (url: string) => (await request(url, { dispatcher: proxyAgent() })).body.text()],
])("%s opens a new connection after a change of the network or a sleep, but not before", async (_, ask) => {
  const server = createServer((_request, response) => void response.end("here"))
  const onConnection = vi.fn()
  server.on("connection", onConnection).listen(0, "127.0.0.1")
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  await vi.waitFor(() => expect(server.listening).toBe(true))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const askTwice = async () => {
    for (let count = 0; count < 2; count++) {
      expect(await ask(url)).toBe("here")
      // A connection can be reused only a few event loop turns after the response.
      await wait(20)
    }
  }
  await askTwice()
  expect(onConnection).toHaveBeenCalledTimes(1)
  // A link-local address, such as a container's interface assigns itself.
  addresses.push("fe80::1")
  await askTwice()
  expect(onConnection).toHaveBeenCalledTimes(1)
  addresses.push("10.8.0.2")
  await askTwice()
  expect(onConnection).toHaveBeenCalledTimes(2)
  sleep.seconds += 3600
  await askTwice()
  expect(onConnection).toHaveBeenCalledTimes(3)
})
