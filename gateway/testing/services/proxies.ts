import { once } from "node:events"
import { createServer as createHttpServer, request } from "node:http"
import { type AddressInfo, connect, createServer, type Server, type Socket } from "node:net"

/**
 * For proxies that connect every host name to one local server. A request for a host name that doesn't exist then
 * succeeds only through the proxy.
 */
interface Options {
  /** The URL of that server. */
  targetUrl: string
  /** "name:password", if the proxy requires it. */
  login?: string
}

export async function startHttpProxy({ targetUrl, login }: Options) {
  const target = new URL(targetUrl)
  const asked: string[] = []
  const accepts = (header?: string) => !login || header === `Basic ${Buffer.from(login).toString("base64")}`
  const refusal = { "proxy-authenticate": 'Basic realm="proxy"', "content-length": "0" }

  const server = createHttpServer((incoming, response) => {
    const { url = "", method, headers } = incoming
    if (!accepts(headers["proxy-authorization"])) return response.writeHead(407, refusal).end()
    asked.push(url)
    const { pathname, search } = new URL(url)
    const passed = request(new URL(pathname + search, target), { method, headers }, upstream => {
      response.writeHead(upstream.statusCode!, upstream.headers)
      upstream.pipe(response)
    })
    passed.on("error", () => response.destroy())
    incoming.pipe(passed)
  })
  server.on("connect", (incoming, socket: Socket) => {
    if (!accepts(incoming.headers["proxy-authorization"])) {
      const lines = Object.entries(refusal).map(([name, value]) => `${name}: ${value}\r\n`)
      return socket.end(`HTTP/1.1 407 Proxy Authentication Required\r\n${lines.join("")}\r\n`)
    }
    asked.push(incoming.url!)
    socket.write("HTTP/1.1 200 Connection established\r\n\r\n")
    join(socket, target)
  })
  return started(server, "http", login, asked)
}

const byName = 3

/** Starts a proxy for SOCKS version 5. */
export async function startSocksProxy({ targetUrl, login }: Options) {
  const asked: string[] = []
  const serve = async (socket: Socket) => {
    const [, methods] = await read(socket, 2)
    await read(socket, methods!)
    socket.write(Buffer.from([5, login ? 2 : 0]))
    if (login) {
      const [, nameLength] = await read(socket, 2)
      const name = await read(socket, nameLength!)
      const [passwordLength] = await read(socket, 1)
      const password = await read(socket, passwordLength!)
      const isRight = `${name}:${password}` === login
      socket.write(Buffer.from([1, isRight ? 0 : 1]))
      if (!isRight) return socket.end()
    }
    const [, , , kind] = await read(socket, 4)
    const length = kind === byName ? (await read(socket, 1))[0]! : kind === 1 ? 4 : 16
    const host = await read(socket, length)
    const port = (await read(socket, 2)).readUInt16BE()
    asked.push(`${kind === byName ? host : host.join(".")}:${port}`)
    socket.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]))
    join(socket, new URL(targetUrl))
  }
  const server = createServer(socket => {
    socket.on("error", () => {})
    serve(socket).catch(() => socket.destroy())
  })
  return started(server, "socks5", login, asked)
}

async function read(socket: Socket, length: number): Promise<Buffer> {
  for (;;) {
    const bytes = socket.read(length) as Buffer | null
    if (bytes) return bytes
    await once(socket, "readable")
  }
}

function join(socket: Socket, { hostname, port }: URL) {
  const other = connect(Number(port), hostname)
  for (const end of [socket, other])
    end.on("error", () => {}).on("close", () => [socket, other].map(end => end.destroy()))
  socket.pipe(other).pipe(socket)
}

async function started(server: Server, scheme: string, login: string | undefined, asked: string[]) {
  const open = new Set<Socket>()
  server.on("connection", (socket: Socket) => {
    open.add(socket)
    socket.on("close", () => open.delete(socket))
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    /** The proxy's URL, with the login in it, as the user enters it. */
    address: `${scheme}://${login ? `${login}@` : ""}${host}`,
    /** What it has forwarded: "http://host/path", or "host:port" for a tunnel. */
    asked,
    close() {
      for (const socket of open) socket.destroy()
      server.close()
    },
  }
}
