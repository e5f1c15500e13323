import { expect, test, vi } from "vitest"

const file = (size: number) => ({
  fileName: "a.png",
  mimeType: "image/png",
  fileSize: 1,
  preview: "x".repeat(size),
})

/** Simulates a page that has just loaded. Its local storage takes values of up to `room` characters. */
async function startPage(items: Map<string, string>, room: number) {
  vi.resetModules()
  const localStorage = {
    getItem: (key: string) => items.get(key) ?? null,
    setItem(key: string, value: string) {
      if (value.length > room) throw new Error("QuotaExceededError")
      items.set(key, value)
    },
  }
  vi.stubGlobal("window", { localStorage })
  return import("./image-cache.ts")
}

test("the image cache survives a reload, with only the newest images if storage is full", async () => {
  const items = new Map([["tessro:image-cache", '[["/old.png",{"fileName":"old.png"}],["/broken"]]']])
  const page = await startPage(items, 3000)
  expect([...page.chatImageCache.keys()]).toEqual(["/old.png"])
  for (const path of ["/1", "/2", "/3", "/4"]) page.cacheImage(path, file(1000))
  page.saveImageCache()
  const next = await startPage(items, 3000)
  expect([...next.chatImageCache.keys()]).toEqual(["/3", "/4"])
})
