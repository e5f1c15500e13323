import { afterEach, expect, test, vi } from "vitest"
import { startProvider } from "../testing/provider.ts"
import { createModelFetch } from "./model-fetch.ts"

afterEach(() => vi.unstubAllGlobals())

test("createModelFetch reports the start of the response and each chunk as a keep-alive", async () => {
  const { readable, writable } = new TransformStream()
  vi.stubGlobal("fetch", async () => new Response(readable))
  const onPiece = vi.fn()
  const { body } = await createModelFetch(1000, onPiece)("http://acme.example")
  expect(onPiece).toHaveBeenCalledTimes(1)
  const [reader, writer] = [body!.getReader(), writable.getWriter()]
  for (const piece of [": at work", "data: {}"].map(line => Buffer.from(line))) {
    void writer.write(piece)
    expect((await reader.read()).value).toEqual(piece)
  }
  expect(onPiece).toHaveBeenCalledTimes(3)
})

test("a server that redirects to another one is reported in place of the key that gets lost on the way", async () => {
  const provider = await startProvider({ status: 401, message: "" })
  const other = provider.url.replace("127.0.0.1", "localhost")
  const ask = (location: string) => {
    provider.play({ status: 308, message: "", headers: { location } }, { status: 401, message: "No" })
    return createModelFetch(1000, () => {})(`${provider.url}/v1/chat/completions`, {
      method: "POST",
      body: "Hi",
    })
  }
  await expect(ask(`${other}/api/chat/completions`)).rejects.toThrow(`redirects to ${other}/api.`)
  expect((await ask("/v1/chat/")).status).toBe(401)
  provider.close()
})
