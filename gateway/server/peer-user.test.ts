import { once } from "node:events"
import { type AddressInfo, connect, createServer, type Socket } from "node:net"
import { expect, onTestFinished, test } from "vitest"
import { isOtherUsers } from "./peer-user.ts"

// By the second address the client's end stands in the table for IPv6.
test.each(["127.0.0.1", "::ffff:127.0.0.1"])(
  "a client that connects to %s is known by its user",
  async host => {
    const server = createServer().listen(0, "127.0.0.1")
    onTestFinished(() => void server.close())
    await once(server, "listening")
    const client = connect((server.address() as AddressInfo).port, host)
    const [peer] = (await once(server, "connection")) as [Socket]
    onTestFinished(() => void client.destroy())
    expect(isOtherUsers(peer)).toBe(false)
    expect(isOtherUsers(peer, process.getuid!() + 1)).toBe(true)
  },
)
