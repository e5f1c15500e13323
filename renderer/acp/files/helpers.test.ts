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
])("%s reads %s and leads to %s", (address, shown, path) => {
  expect([fileUriToDisplayPath(address), fileUrlToPath(address)]).toEqual([shown, path])
})

test.each([
  ["http://\u0430pple.example/a.png", "http://xn--pple-43d.example/a.png"],
  ["https://bank.example.a-name-that-is-so-long-that.evil.example/a", /^https:\/\/…[^/]+\.evil\.example\/a$/],
])("the address %s doesn't hide its host", (address, shown) => {
  expect(shownUrl(address)).toMatch(shown)
  expect(shownUrl(address)).not.toContain("bank")
})

test("pictures by their types", () => {
  const types = ["image/jpeg", "image/svg+xml", "image/webp", "text/plain"]
  expect(types.map(imageExtensionForMime)).toEqual(["jpg", "svg", "webp", "png"])
  expect(splitImageDataUrl("data:IMAGE/png;BASE64,AAAA")).toEqual({ mimeType: "IMAGE/png", base64: "AAAA" })
  expect(splitImageDataUrl("data:image/png;base64,")).toBeUndefined()
  expect(splitImageDataUrl("data:text/plain;base64,AAAA")).toBeUndefined()
})
