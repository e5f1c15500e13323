import { once } from "node:events"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { createServer, type RequestListener, request } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { gzipSync } from "node:zlib"
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest"
import { utilityProcess } from "../../../shell/fake-shell.ts"
import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { ModelRequestProxy } from "./model-request-proxy.ts"
import { keepModelProxyPort, setupModelProxyRoute, stopModelRequestProxy } from "./provider-routes.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-model-proxy-"))
const open: { stop(): void }[] = []
const proxy = new ModelRequestProxy()
const workers: UtilityProcess[] = []

beforeAll(() => {
  const fork = utilityProcess.fork
  vi.spyOn(utilityProcess, "fork").mockImplementation((...args) => {
    const worker = fork(...args)
    workers.push(worker)
    return worker
  })
})
afterEach(() => {
  for (const one of open.splice(0)) one.stop()
})
afterAll(() => {
  proxy.stop()
  rmSync(folder, { recursive: true, force: true })
})

async function listen(handler: RequestListener) {
  const server = createServer(handler).listen(0, "127.0.0.1")
  await once(server, "listening")
  const stop = () => {
    server.closeAllConnections()
    server.close()
  }
  open.push({ stop })
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, stop }
}

const route = (upstreamBaseUrl: string, timeoutMs = 20_000) =>
  proxy.upsertRoute({ routeId: "custom-a/b", upstreamBaseUrl, timeoutMs })

/** Node's `fetch` would decompress the body, follow redirects and join headers. */
async function ask(url: string, body?: string | Buffer, headers = {}) {
  const sent = request(url, { method: body === undefined ? "GET" : "POST", headers })
  sent.end(body)
  const [response] = await once(sent, "response")
  return response as import("node:http").IncomingMessage
}

test("requests and responses are forwarded unchanged", async () => {
  const packed = gzipSync("packed")
  const seen: unknown[] = []
  const upstream = await listen(async (request, response) => {
    const { host, connection, ...headers } = request.headersDistinct
    seen.push([request.method, request.url, await text(request), headers])
    response.writeHead(302, [
      ["location", "/elsewhere"],
      ["content-encoding", "gzip"],
      ["set-cookie", "a=1"],
      ["set-cookie", "b=2"],
    ] as never)
    response.end(packed)
  })
  const address = await route(`${upstream.url}/v1/`)
  expect(address).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/providers\/custom-a%2Fb$/)
  const headers = { "x-twice": ["1", "2"], "content-type": "text/plain", "content-length": "5" }
  const response = await ask(`${address}/chat%2Fx/completions?a=%20b`, "hello", headers)
  expect(seen).toEqual([
    [
      "POST",
      "/v1/chat%2Fx/completions?a=%20b",
      "hello",
      { "x-twice": ["1", "2"], "content-type": ["text/plain"], "content-length": ["5"] },
    ],
  ])
  expect(response.statusCode).toBe(302)
  expect(response.headers).toMatchObject({
    location: "/elsewhere",
    "content-encoding": "gzip",
    "set-cookie": ["a=1", "b=2"],
    "x-upstream-base-url": `${upstream.url}/v1/`,
  })
  expect(Buffer.concat(await response.toArray())).toEqual(packed)
})

test("each chunk of a reply is forwarded immediately, and a long reply isn't interrupted", async () => {
  const limit = 1000
  let sendNext = () => {}
  const upstream = await listen((_, response) => {
    response.flushHeaders()
    sendNext = () => void response.write("piece")
  })
  const response = await ask(await route(upstream.url, limit), "")
  const begun = performance.now()
  while (performance.now() - begun < limit * 1.5) {
    // Each chunk is sent only when the one before has arrived.
    sendNext()
    expect(String((await once(response, "data"))[0])).toBe("piece")
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  // Now the provider sends nothing more. An incomplete reply must not look like a complete one.
  await expect(once(response, "end")).rejects.toThrow("aborted")
})

test("an unreachable provider leads to the right error, even while a large request is being sent", async () => {
  vi.spyOn(logger, "warn").mockReturnValue()
  const silent = await listen(() => {})
  const gone = await listen(() => {})
  gone.stop()
  const large = Buffer.alloc(5_000_000, "x")
  const answerOf = async (address: string) => {
    const response = await ask(address, large)
    return [response.statusCode, JSON.parse(await text(response)).code]
  }
  const address = await route(gone.url)
  expect(await answerOf(address)).toEqual([502, "upstream_connection_error"])
  await route("http://nowhere.invalid")
  expect(await answerOf(address)).toEqual([502, "upstream_dns_error"])
  await route(silent.url.replace("http", "https"))
  expect(await answerOf(address)).toEqual([502, "upstream_tls_error"])
  await route(silent.url, 300)
  expect(await answerOf(address)).toEqual([504, "upstream_timeout"])
  for (const path of ["/providers/", "/providers/other/x", "/providers/%E0%A4%A", "/"]) {
    expect(await answerOf(new URL(path, address).href)).toEqual([404, "route_not_found"])
  }
})

test("a slow upload doesn't run into the timeout", async () => {
  const limit = 1000
  const begun = performance.now()
  const upstream = await listen(async (request, response) => {
    let size = 0
    for await (const chunk of request) {
      size += chunk.length
      // Without the pauses, all that the system has buffered would arrive immediately.
      if (performance.now() - begun < limit * 2) await new Promise(resolve => setTimeout(resolve, 5))
    }
    response.end(String(size))
  })
  const response = await ask(await route(upstream.url, limit), Buffer.alloc(40_000_000))
  expect(await text(response)).toBe("40000000")
  expect(performance.now() - begun).toBeGreaterThan(limit)
})

test("when the gateway disconnects, the provider's reply is aborted", async () => {
  const left = Promise.withResolvers<void>()
  const upstream = await listen((_, response) => {
    response.write("begun")
    response.once("close", left.resolve)
  })
  const response = await ask(await route(upstream.url), "")
  await once(response, "data")
  response.destroy()
  await left.promise
})

test("requests are sent through the user's proxy, except those to this machine", async () => {
  const asked: string[] = []
  const usersProxy = await listen((request, response) => {
    asked.push(request.url!)
    response.end("through the proxy")
  })
  const local = await listen((_, response) => void response.end("direct"))
  let variables: NodeJS.ProcessEnv = { http_proxy: new URL(usersProxy.url).host, no_proxy: "" }
  const own = new ModelRequestProxy({ proxyEnv: async () => variables })
  open.push(own)
  const replyFrom = async (upstreamBaseUrl: string) =>
    text(await ask(await own.upsertRoute({ routeId: "a", upstreamBaseUrl, timeoutMs: 20_000 })))
  expect(await replyFrom("http://models.invalid/v1")).toBe("through the proxy")
  expect(await replyFrom(local.url)).toBe("direct")
  expect(asked).toEqual(["http://models.invalid/v1"])

  const { port } = await own.ensureStarted()
  await own.stopOutdated()
  expect((await own.ensureStarted()).port).toBe(port)
  variables = { ...variables, no_proxy: "models.invalid" }
  await own.stopOutdated()
  expect(await replyFrom("http://models.invalid/v1")).toContain("upstream_dns_error")
})

test("a worker that was killed is reported, and the next one has the same URL", async () => {
  const upstream = await listen((_, response) => void response.end("here"))
  const own = new ModelRequestProxy()
  open.push(own)
  const route = { routeId: "a", upstreamBaseUrl: upstream.url, timeoutMs: 20_000 }
  const address = await own.upsertRoute(route)
  const lost = once(own, "lost")
  process.kill(workers.at(-1)!.pid!, "SIGKILL")
  await lost
  // A reply in progress is retried at its old URL.
  expect(await own.upsertRoute(route)).toBe(address)
  expect(await text(await ask(address))).toBe("here")

  const isLost = vi.fn()
  own.on("lost", isLost)
  const exit = once(workers.at(-1)!, "exit")
  own.stop()
  await exit
  expect(isLost).not.toHaveBeenCalled()
})

test("a worker that doesn't start fails with its last output, and stopping ends the wait", async () => {
  vi.spyOn(logger, "warn").mockReturnValue()
  const worker = (code: string) => {
    const script = join(folder, "worker.mjs")
    writeFileSync(script, code)
    const own = new ModelRequestProxy({ script, responseTimeoutMs: 1500 })
    open.push(own)
    return own
  }
  const broken = `console.error("token=abc Error: no port"); process.exit(3)`
  await expect(worker(broken).ensureStarted()).rejects.toThrow(
    "Model request proxy worker exited with code 3: token=[REDACTED] Error: no port",
  )
  const mute = `console.error("thinking"); setInterval(() => {}, 1000)`
  await expect(worker(mute).ensureStarted()).rejects.toThrow("worker startup timed out: thinking")

  for (const isForked of [false, true]) {
    const stopped = worker(mute)
    const start = expect(stopped.ensureStarted()).rejects.toThrow("Model request proxy stopped")
    if (isForked) await new Promise(resolve => setTimeout(resolve, 20))
    stopped.stop()
    await start
  }
})

test("Ollama is called directly, even if it was added as a custom provider", async () => {
  const baseUrl = "http://localhost:11434/v1"
  const route = { vendorId: "custom", authMode: "api_key", runtimeKey: "custom-1", baseUrl } as const
  expect(await setupModelProxyRoute(route)).toBe(baseUrl)
})

test("the proxy has the same URL as in its previous run", async () => {
  const { url, stop } = await listen(() => {})
  stop()
  const address = `${url}/providers/custom-a`
  keepModelProxyPort("a-service-of-the-user", "http://127.0.0.1:9/providers/1")
  keepModelProxyPort("custom-a", address)
  open.push({ stop: stopModelRequestProxy })
  const provider = { vendorId: "custom", authMode: "api_key", runtimeKey: "custom-a" } as const
  expect(await setupModelProxyRoute({ ...provider, baseUrl: "https://api.example/v1" })).toBe(address)
})
