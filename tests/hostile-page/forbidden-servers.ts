import { createSocket } from "node:dgram"
import { once } from "node:events"
import { type AddressInfo, createServer } from "node:net"

/** Starts servers that a page must not reach. `heard` records whatever arrives, in any protocol. */
export async function startForbiddenServers() {
  const heard: string[] = []
  const tcp = createServer(socket => {
    heard.push("a connection")
    socket.once("data", data => {
      heard.push(String(data).split("\r\n")[0]!)
      socket.end("HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n")
    })
    socket.on("error", () => {})
  })
  const udp = createSocket("udp4", () => heard.push("a datagram"))
  await once(tcp.listen(0, "127.0.0.1"), "listening")
  udp.bind(0, "127.0.0.1")
  await once(udp, "listening")
  return {
    heard,
    ports: { tcp: (tcp.address() as AddressInfo).port, udp: udp.address().port },
    close() {
      tcp.close()
      udp.close()
    },
  }
}
