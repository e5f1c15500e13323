import { afterEach, expect, test, vi } from "vitest"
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
