import { once } from "node:events"
import { type AddressInfo, connect, createServer, type Server, type Socket } from "node:net"
import { afterEach, expect, it } from "vitest"
import { killPortConflicts } from "./port-conflicts.ts"
import { listPortListeners } from "./port-listeners.ts"
import { assertOwnListener, assertOwnPeer } from "./port-listeners-linux.ts"
import { type ProcessSystem, realSystem } from "./process-system.ts"

let server: Server
afterEach(() => server?.close())

async function listen(host: string): Promise<number> {
  server = createServer().listen(0, host)
  await once(server, "listening")
  return (server.address() as AddressInfo).port
}

it.each(["127.0.0.1", "::1"])("finds the process that listens on %s", async host => {
  const port = await listen(host)
  const own = [String(process.pid)]
  expect(await listPortListeners(port)).toEqual(own)
  if (await hasLsof())
    expect(await listPortListeners(port, { ...realSystem, platform: "darwin" })).toEqual(own)
  expect(await killPortConflicts(port, process.pid)).toEqual([])
  await assertOwnListener(port)
  await expect(assertOwnListener(port, process.getuid!() + 1)).rejects.toThrow("Another user")
})

it.each([
  ["127.0.0.1", "127.0.0.1"],
  ["::1", "::1"],
  // For this pair, the kernel writes the two ends into different tables.
  ["::", "127.0.0.1"],
])(
  "finds the owner of a connection's other end (listening on %s, connected to %s)",
  async (host, address) => {
    const port = await listen(host)
    const [socket, [end]] = await Promise.all([connect(port, address), once(server, "connection")])
    // The port has no listener any more, but the connection stays open.
    server.close()
    const { localPort } = socket
    const other = process.getuid!() + 1
    await assertOwnPeer(port, localPort)
    await assertOwnListener(port, other)
    await expect(assertOwnPeer(port, localPort, other)).rejects.toThrow("Another user")

    const closed = once(socket, "close")
    ;(end as Socket).destroy()
    socket.resume()
    await closed
    for (const ownPort of [localPort, socket.localPort]) {
      await expect(assertOwnPeer(port, ownPort)).rejects.toThrow("WebSocket closed before handshake")
    }
  },
)

const hasLsof = () =>
  realSystem.run("lsof", ["-v"], 5000).then(
    () => true,
    () => false,
  )

it("on a German Windows, only the port's own listeners are found, and killed with their children", async () => {
  const commands: string[] = []
  const windows: ProcessSystem = {
    ...realSystem,
    platform: "win32",
    delay: async () => {},
    async run(command, args) {
      if (command !== "netstat") commands.push([command, ...args].join(" "))
      return [
        "  Proto  Local Address          Foreign Address        State           PID",
        "  TCP    127.0.0.1:18789        0.0.0.0:0              ABHÖREN         11",
        "  TCP    [::1]:18789            [::]:0                 ABHÖREN         11",
        "  TCP    127.0.0.1:50000        127.0.0.1:18789        HERGESTELLT     12",
      ].join("\r\n")
    },
  }
  expect(await listPortListeners(1878, windows)).toEqual([])
  expect(await killPortConflicts(18789, undefined, windows)).toEqual(["11"])
  expect(commands).toEqual(["taskkill /F /PID 11 /T"])
})
