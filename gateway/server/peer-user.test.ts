import { spawn } from "node:child_process"
import { once } from "node:events"
import { type AddressInfo, connect, createServer, type Socket } from "node:net"
import { expect, onTestFinished, test } from "vitest"
import { isFromOtherUser } from "./peer-user.ts"

async function listen() {
  const server = createServer({ pauseOnConnect: true }).listen(0, "127.0.0.1")
  onTestFinished(() => void server.close())
  await once(server, "listening")
  const accepted = once(server, "connection").then(([socket]) => socket as Socket)
  return { port: (server.address() as AddressInfo).port, accepted }
}

// If the client connects to the second address, its end is listed in the IPv6 table.
test.each(["127.0.0.1", "::ffff:127.0.0.1"])(
  "the user of a client that connects to %s is recognised",
  async host => {
    const { port, accepted } = await listen()
    // Root is always accepted, so the client needs another user.
    const uid = process.getuid!() || 1
    const client = spawn("bash", ["-c", `exec 3<>/dev/tcp/${host}/${port}; read -u 3`], { uid, cwd: "/" })
    onTestFinished(() => void client.kill())
    const peer = await accepted
    expect(isFromOtherUser(peer, uid)).toBe(false)
    expect(isFromOtherUser(peer, uid + 1)).toBe(true)
  },
)

test.each(["destroy", "resetAndDestroy"] as const)("after %s, a client counts as another user", async end => {
  const { port, accepted } = await listen()
  const client = connect(port, "127.0.0.1")
  const peer = await accepted
  if (client.connecting) await once(client, "connect")
  client.write("words")
  client[end]()
  expect(isFromOtherUser(peer)).toBe(true)
})
