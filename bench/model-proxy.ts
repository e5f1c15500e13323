/*
 * Compares the same requests to a local server, sent directly and through a route of the proxy.
 * The server plays the provider, and the path tells it how many bytes to send. For 0 it keeps the
 * reply open, and the reader asks for piece after piece through `sendNext`. So the large replies
 * show the throughput, and the alternating ones the delay of a single piece.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { ModelRequestProxy } from "../main/providers/model-proxy/model-request-proxy.ts"
import { compare } from "./measure/compare.ts"

/** About as long as an event of a streamed reply. */
const piece = `data: ${"x".repeat(190)}\n\n`
const alternations = 200

export const name = "Replies through the model-request proxy against the direct way"

export async function run(): Promise<string> {
  // Belongs to the latest request, since each one replaces it. Replies that use it must therefore
  // run one after the other.
  let sendNext = () => {}
  const provider = createServer(async (request, response) => {
    const bytes = Number(request.url!.slice(1))
    // `fetch` resolves with the headers. Without them, `alternate` would wait for a reply whose
    // first piece it has yet to send.
    response.flushHeaders()
    sendNext = () => void response.write(piece)
    if (!bytes) return
    // Sends whole pieces, so the last one may exceed the number: 300,000 bytes take 1516 pieces of
    // 198 bytes, which are 300,168.
    for (let sent = 0; sent < bytes; sent += piece.length) {
      // Keeps a reply of 20 MB from piling up in memory when the reader is slower.
      if (!response.write(piece)) await once(response, "drain")
    }
    response.end()
  }).listen(0, "127.0.0.1")
  await once(provider, "listening")
  const direct = `http://127.0.0.1:${(provider.address() as AddressInfo).port}`
  const proxy = new ModelRequestProxy()
  const routed = await proxy.upsertRoute({ routeId: "a", upstreamBaseUrl: direct, timeoutMs: 60_000 })

  const read = (address: string, bytes: number) => async () => {
    const { body } = await fetch(`${address}/${bytes}`)
    let received = 0
    for await (const piece of body!) received += piece.length
    return received
  }
  /** Sends each piece when the one before has arrived. */
  const alternate = (address: string) => async () => {
    const { body } = await fetch(`${address}/0`)
    const reader = body!.getReader()
    for (let count = 0; count < alternations; count++) {
      sendNext()
      await reader.read()
    }
    // The provider never ends this reply, so the reader has to.
    await reader.cancel()
  }
  const both = (work: (address: string) => () => Promise<unknown>) => compare(work(routed), work(direct))
  try {
    // A first request through the proxy, before anything is timed. One byte asked for gives one
    // piece.
    await read(routed, 1)()
    return [
      `300 KB in pieces of ${piece.length} bytes: ${await both(address => read(address, 300_000))}`,
      `20 MB: ${await both(address => read(address, 20_000_000))}`,
      `${alternations} pieces, each sent when the last had arrived: ${await both(alternate)}`,
    ].join("\n")
  } finally {
    proxy.stop()
    // `close` alone waits for connections that are still in use.
    provider.closeAllConnections()
    provider.close()
  }
}
