import { expect, test, vi } from "vitest"
import { writePersistent } from "./persistent-storage.ts"

/** Behaves as Chromium does when the disk is full: no event reports how the transaction has ended. */
class ClosingDatabase extends EventTarget {
  onclose() {}
  transaction = () => ({
    objectStore: () => ({ put() {} }),
    commit: () =>
      setTimeout(() => {
        this.onclose()
        this.dispatchEvent(new Event("close"))
      }),
  })
}

test("each write to a full disk opens the closed database again, and rejects instead of waiting forever", async () => {
  const open = vi.fn(() => {
    const request = { result: new ClosingDatabase(), onsuccess() {} }
    queueMicrotask(() => request.onsuccess())
    return request
  })
  vi.stubGlobal("indexedDB", { open })
  for (const times of [1, 2]) {
    await expect(writePersistent("draft", "words")).rejects.toThrow("disk full")
    expect(open).toHaveBeenCalledTimes(times)
  }
})
