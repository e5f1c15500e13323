import { beforeEach, expect, test, vi } from "vitest"
import { hostApi } from "../../core/host/host-api.ts"
import { downloadMedia } from "../../legacy-chat/media/download-media.ts"
import { copyImageToClipboard } from "./copy-image.ts"
import { imageNameOf, imageTypeOf } from "./image-name.ts"

const saveImage = vi.spyOn(hostApi.media, "saveImage")
beforeEach(() => saveImage.mockReset().mockResolvedValue({ success: false }))

test.each([
  ["picture", "image/webp", "picture.webp"],
  ["picture.JPG", "image/webp", "picture.JPG"],
  ["version 2.0 (final)", "image/svg+xml", "version 2.0 (final).svg"],
  [undefined, "image/heic", "download.heic"],
  [undefined, undefined, "download.png"],
])("the image %s of type %s is saved as %s", async (fileName, mimeType, defaultFileName) => {
  await downloadMedia({ src: "https://a.b/c", fileName, mimeType })
  expect(saveImage).toHaveBeenCalledWith(expect.objectContaining({ defaultFileName, url: "https://a.b/c" }))
})

test("only the data of a data URL is sent to be saved", async () => {
  await downloadMedia({ src: "data:image/png;base64,AAAA", fileName: "a.png" })
  expect(saveImage).toHaveBeenCalledWith({ base64: "AAAA", defaultFileName: "a.png" })
})

test.each([
  ["https://a.b/my%20cat.webp?x=1.gif", undefined, "my cat.webp", "image/webp"],
  ["https://a.b/x.gif", " A cat ", "A cat", "image/png"],
  ["pictures/100%.jpeg#top", "", "100%.jpeg", "image/jpeg"],
  ["https://a.b/", undefined, "image", "image/png"],
])("the image %s with the alternative text %j is named %s", (url, alt, name, type) => {
  expect(imageNameOf(url, alt)).toBe(name)
  expect(imageTypeOf(name)).toBe(type)
})

test("an image can't be copied if it is only on the web or its file is missing", async () => {
  expect(await copyImageToClipboard({ preview: "https://a.b/c.png" })).toBe(false)
  vi.spyOn(hostApi.files, "readBinary").mockResolvedValue({ ok: false, error: "notFound" })
  expect(await copyImageToClipboard({ filePath: "/gone.png" })).toBe(false)
})
