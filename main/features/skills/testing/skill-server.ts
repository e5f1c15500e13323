import { hash } from "node:crypto"
import { once } from "node:events"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"

type Reply = object | Buffer | number | ((response: ServerResponse) => void)

/** Simulates the marketplace's catalogue and archives, and the servers of the platform's bundle. */
export async function startSkillServer() {
  const replies = new Map<string, Reply>()
  const requests: string[] = []
  const server = createServer((request, response) => {
    requests.push(`${request.method} ${request.url}`)
    const reply = replies.get(new URL(request.url!, "http://host").pathname) ?? 404
    if (typeof reply === "function") return reply(response)
    if (typeof reply === "number") return response.writeHead(reply).end()
    response.end(Buffer.isBuffer(reply) ? reply : JSON.stringify(reply))
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    url,
    requests,
    /** Sets the response for a path. An object is sent as JSON, a number as a bare status. */
    reply: (path: string, reply: Reply) => void replies.set(path, reply),
    /** Offers one skill, and returns what the marketplace says about it. */
    offer(slug: string, version: string, archive: Buffer) {
      const archiveUrl = `${url}/archives/${slug}-${version}.zip`
      const sha256 = hash("sha256", archive)
      const detail = { slug, version, archiveUrl, archiveSize: archive.length, sha256 }
      replies.set(new URL(archiveUrl).pathname, archive)
      replies.set("/tessro/skill/catalog", { code: 200, data: [{ slug, name: slug, version }] })
      replies.set(`/tessro/skill/${slug}`, { code: 200, data: detail })
      return detail
    },
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
