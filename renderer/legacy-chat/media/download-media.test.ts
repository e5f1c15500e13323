import { toast } from "sonner"
import { afterEach, expect, test, vi } from "vitest"
import { hostApi } from "../../core/host/host-api.ts"
import { downloadMedia } from "./download-media.ts"

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test.each([
  { what: "a file", source: { src: "data:,", filePath: "/full/cat.png" }, shown: 1, downloaded: 0 },
  { what: "an image on the web", source: { src: "https://a.b/cat.png" }, shown: 0, downloaded: 1 },
])("if the host can't save $what, the browser does it or the user sees the error", async expected => {
  const link = { click: vi.fn(), remove: vi.fn() }
  vi.stubGlobal("document", { createElement: () => link, body: { append: () => {} } })
  vi.spyOn(console, "error").mockImplementation(() => {})
  vi.spyOn(hostApi.media, "saveImage").mockResolvedValue({ success: false, error: "No space left" })
  const showError = vi.spyOn(toast, "error").mockReturnValue("")
  await downloadMedia({ ...expected.source, fileName: "cat.png", mimeType: "image/png" })
  expect(showError).toHaveBeenCalledTimes(expected.shown)
  expect(link.click).toHaveBeenCalledTimes(expected.downloaded)
})
