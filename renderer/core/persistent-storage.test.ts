import { expect, test, vi } from "vitest"
import { writePersistent } from "./persistent-storage.ts"

/** Behaves as Chromium does when the disk is full: no event reports how the transaction has ended. */
class ClosingDatabase extends EventTarget {
  transaction = () => ({
    objectStore: () => ({ put() {} }),
    commit: () => setTimeout(() => this.dispatchEvent(new Event("close"))),
  })
}

test("writing to a full disk rejects instead of waiting forever", async () => {
  const open = () => {
    const request = { result: new ClosingDatabase(), onsuccess() {} }
    queueMicrotask(() => request.onsuccess())
    return request
  }
  vi.stubGlobal("indexedDB", { open })
  await expect(writePersistent("draft", "words")).rejects.toThrow("disk full")
})
