import { once } from "node:events"
import { type AddressInfo, createServer } from "node:net"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { net } from "#shell"
import { net as realNet, setFetchProxy } from "../../shell/net/net.ts"
import { proxyAwareFetch } from "./proxy-aware-fetch.ts"

const nobody = "http://127.0.0.1:9"

beforeEach(() => {
  vi.spyOn(net, "fetch").mockImplementation(realNet.fetch)
  onTestFinished(() => setFetchProxy({ mode: "direct" }))
})

/** Records the method of each request, and sends `response` or closes the connection. */
async function startServer(response?: string) {
  const methods: string[] = []
  const server = createServer(socket => {
    socket.on("error", () => {})
    socket.on("data", data => {
      methods.push(`${data}`.split(" ")[0]!)
      if (response) socket.end(response)
      else socket.destroy()
    })
  })
  server.listen(0)
  await once(server, "listening")
  onTestFinished(() => void server.close())
  // This address is also one of this machine, but the proxy is used for it.
  return { asked: methods, url: `http://127.0.0.2:${(server.address() as AddressInfo).port}` }
}

test.each(["GET", "POST"])("an unreachable proxy is bypassed for a %s request", async method => {
  const { asked: methods, url } = await startServer("HTTP/1.1 204 No Content\r\n\r\n")
  setFetchProxy({ mode: "fixed_servers", proxyRules: nobody })
  const response = await proxyAwareFetch(url, { method, ...(method === "POST" && { body: "order" }) })
  expect(response.status).toBe(204)
  expect(methods).toEqual([method])
})

test("a request that may have arrived is retried only if it is idempotent", async () => {
  const { asked: methods, url } = await startServer()
  await expect(proxyAwareFetch(url)).rejects.toThrow()
  expect(methods).toEqual(["GET", "GET"])
  await expect(proxyAwareFetch(url, { method: "POST", body: "order" })).rejects.toThrow()
  expect(methods).toEqual(["GET", "GET", "POST"])
})

test("an aborted request isn't sent", async () => {
  const { asked: methods, url } = await startServer("HTTP/1.1 204 No Content\r\n\r\n")
  await expect(proxyAwareFetch(url, { signal: AbortSignal.abort() })).rejects.toThrow()
  expect(methods).toEqual([])
})
