import { expect, test, vi } from "vitest"
import type { Page } from "../pages/page.ts"
import { sendToPages, subscribePages } from "./page-events.ts"
import { fakeHost } from "./stores/testing/fake-host.ts"

const host = fakeHost()
const page = (path: string, on: Page["on"]): Page => ({ path, load: async () => () => null, on })

test("each page hears what it wants to, whatever happens in the others", async () => {
  vi.spyOn(console, "warn").mockReturnValue()
  const heard: unknown[] = []
  const pages = [
    page("/a", { "gateway:exit": () => Promise.reject(new Error("broken")), "gateway:error": () => {} }),
    page("/b", { "gateway:exit": event => heard.push(event) }),
  ]
  const end = subscribePages(pages)
  host.emit("gateway:exit", { code: 1 })
  expect(heard).toEqual([{ code: 1 }])
  expect(console.warn).not.toHaveBeenCalled()
  await new Promise(setImmediate)
  expect(console.warn).toHaveBeenCalledOnce()
  end()
  host.emit("gateway:exit", { code: 2 })
  expect(heard).toHaveLength(1)
})

test("a chat message reaches the pages by the router alone, which drops the second telling", async () => {
  const listen = vi.fn()
  const pages = [page("/a", { "gateway:chat-message": listen })]
  const end = subscribePages(pages)
  host.emit("gateway:chat-message", { state: "final" })
  expect(listen).not.toHaveBeenCalled()
  await sendToPages("gateway:chat-message", { state: "final" })
  expect(listen).toHaveBeenCalledOnce()
  end()
})
