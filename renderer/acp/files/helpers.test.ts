import { expect, test } from "vitest"
import { shownUrl } from "../../chat-view/markdown/shown-host.ts"
import { fileUriToDisplayPath, fileUrlToPath } from "../../core/file-urls.ts"
import { imageExtensionForMime, splitImageDataUrl } from "./image-types.ts"

test.each([
  ["file:///C:/a%20b.txt", "/C:/a b.txt", "C:/a b.txt"],
  ["FILE://localhost/tmp/x", "/tmp/x", "/tmp/x"],
  ["file:///tmp/100%", "/tmp/100%", "/tmp/100%"],
  ["https://a.b/c", "https://a.b/c", undefined],
  ["a/b.txt", "a/b.txt", undefined],
])("the URL %s is shown as %s and has the path %s", (address, shown, path) => {
  expect([fileUriToDisplayPath(address), fileUrlToPath(address)]).toEqual([shown, path])
})

test.each([
  ["http://\u0430pple.example/a.png", "http://xn--pple-43d.example/a.png"],
  ["https://bank.example.a-name-that-is-so-long-that.evil.example/a", /^https:\/\/…[^/]+\.evil\.example\/a$/],
])("the shown form of the URL %s reveals its real host", (address, shown) => {
  expect(shownUrl(address)).toMatch(shown)
  expect(shownUrl(address)).not.toContain("bank")
})

test("images get a file extension by their type, and data URLs are split into type and data", () => {
  const types = ["image/jpeg", "image/svg+xml", "image/webp", "text/plain"]
  expect(types.map(imageExtensionForMime)).toEqual(["jpg", "svg", "webp", "png"])
  expect(splitImageDataUrl("data:IMAGE/png;BASE64,AAAA")).toEqual({ mimeType: "IMAGE/png", base64: "AAAA" })
  expect(splitImageDataUrl("data:image/png;base64,")).toBeUndefined()
  expect(splitImageDataUrl("data:text/plain;base64,AAAA")).toBeUndefined()
})
