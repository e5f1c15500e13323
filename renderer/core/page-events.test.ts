import { expect, test, vi } from "vitest"
import type { PageDefinition } from "../pages/page-definition.ts"
import { sendToPages, subscribePages } from "./page-events.ts"
import { fakeHost } from "./stores/testing/fake-host.ts"

const host = fakeHost()
const page = (path: string, on: PageDefinition["on"]): PageDefinition => ({
  path,
  load: async () => () => null,
  on,
})

test("each page receives its events, even if another page's handler fails", async () => {
  vi.spyOn(console, "warn").mockReturnValue()
  const received: unknown[] = []
  const pages = [
    page("/a", { "gateway:exit": () => Promise.reject(new Error("broken")), "gateway:error": () => {} }),
    page("/b", { "gateway:exit": event => received.push(event) }),
  ]
  const end = subscribePages(pages)
  host.emit("gateway:exit", { code: 1 })
  expect(received).toEqual([{ code: 1 }])
  expect(console.warn).not.toHaveBeenCalled()
  await new Promise(setImmediate)
  expect(console.warn).toHaveBeenCalledOnce()
  end()
  host.emit("gateway:exit", { code: 2 })
  expect(received).toHaveLength(1)
})

test("pages receive chat messages from the router, not directly from the gateway", async () => {
  const listen = vi.fn()
  const pages = [page("/a", { "gateway:chat-message": listen })]
  const end = subscribePages(pages)
  host.emit("gateway:chat-message", { state: "final" })
  expect(listen).not.toHaveBeenCalled()
  await sendToPages("gateway:chat-message", { state: "final" })
  expect(listen).toHaveBeenCalledOnce()
  end()
})
