import { afterEach, expect, test, vi } from "vitest"
import { fakeHost } from "../../../core/stores/testing/fake-host.ts"
import { codeImage, startQrLogin } from "./qr-login.ts"

afterEach(() => void vi.unstubAllGlobals())

test.each([
  [{ qr: " iVBORw0KGgo " }, "data:image/png;base64,iVBORw0KGgo"],
  [{ qr: "data:image/png;base64,iVBO", raw: "https://other" }, "data:image/png;base64,iVBO"],
  [{ qr: "", raw: "https://example.com/code.png" }, "https://example.com/code.png"],
  [{ raw: "2@abc" }, undefined],
  [undefined, undefined],
])("finds the image of the QR code, if there is one, in %j", (payload, image) => {
  expect(codeImage(payload)).toBe(image)
})

test("a login that fails to start reports that, unless it was cancelled before", async () => {
  const host = fakeHost()
  const { promise: answer, resolve: fail } = Promise.withResolvers<Error>()
  host.responses["channels.startLogin"] = () => answer
  const start = () => {
    const notStarted = vi.fn()
    const cancel = startQrLogin(
      { channelType: "wechat" },
      { code: vi.fn(), connected: vi.fn(), failed: vi.fn(), notStarted },
    )
    return { notStarted, cancel }
  }
  const [cancelled, current] = [start(), start()]
  cancelled.cancel()
  fail(new Error("No network"))
  await expect.poll(() => current.notStarted).toHaveBeenCalledOnce()
  expect(cancelled.notStarted).not.toHaveBeenCalled()
})
