import { expect, test } from "vitest"
import { fileTypeFields } from "./file-types.ts"
import { htmlPreviewUrl, toPreviewFileUrl } from "./html-url.ts"
import { buildPreviewFile, buildWorkspacePreviewFile, chooseAttachmentOpenMode } from "./open-modes.ts"

const ref = { sessionKey: "s", generation: 1, uri: "" }
const target = { kind: "local", scope: "workspace", ref } as const
const mebibyte = 1024 * 1024

test.each([
  ["a.docx", 20 * mebibyte, "preview"],
  ["a.docx", 20 * mebibyte + 1, "system"],
  ["a.PDF", 50 * mebibyte, "preview"],
  ["a.json", 2 * mebibyte, "preview"],
  ["a.json", 2 * mebibyte + 1, "system"],
  ["a.png", undefined, "system"],
  ["a.png", Number.NaN, "system"],
  ["a.zip", 1, "system"],
  ["a.mp4", 1, "system"],
  ["a.doc", 1, "system"],
  ["a.unknown", 1, "system"],
])("%s with %s bytes is opened in the mode %s", (name, size, mode) => {
  const { ext, mimeType } = fileTypeFields(name)
  expect(chooseAttachmentOpenMode({ ext, mimeType, size, target })).toBe(mode)
})

test("an unknown extension is judged by its MIME type, and remote files are left to the system", () => {
  const image = { ext: ".scan", mimeType: "IMAGE/PNG; q=1", size: 1 }
  expect(chooseAttachmentOpenMode({ ...image, target })).toBe("preview")
  const photo = { ext: ".HEIC", mimeType: "image/heic", size: 1 }
  expect(chooseAttachmentOpenMode({ ...photo, target })).toBe("system")
  const remote = { kind: "remote", ref, url: "https://host/a" } as const
  expect(chooseAttachmentOpenMode({ ...image, target: remote })).toBe("system")
})

test.each([
  ["file:///tmp/a%20b.html", "file:///tmp/a%20b.html"],
  ["file://localhost/tmp/a%20b.html", "file:///tmp/a%20b.html"],
  ["file://server/tmp/a.html", undefined],
  ["https://host/a.html", undefined],
  ["C:\\tmp\\a#1.html", "file:///C:/tmp/a%231.html"],
  ["/tmp/a.html", "file:///tmp/a.html"],
  ["~/a.html", "file:///~/a.html"],
  ["a.html", undefined],
])("the attached file %s gets the URL of a local file or none", (uri, url) => {
  expect(toPreviewFileUrl({ kind: "attachment", ref: { ...ref, uri } }, "a.html")).toBe(url)
})

test("HTML pages in the workspace and elsewhere on disk get a file URL, other files none", () => {
  const page = buildWorkspacePreviewFile({ workspaceRoot: "C:\\w\\", relativePath: ".//out\\my page.html" })
  expect(page).toMatchObject({ filePath: "out/my page.html", fileName: "my page.html" })
  expect(htmlPreviewUrl(page)).toBe("file:///C:/w/.//out/my%20page.html")
  expect(htmlPreviewUrl(buildPreviewFile("/a/b.HTM"))).toBe("file:///a/b.HTM")
  expect(htmlPreviewUrl(buildPreviewFile("/a/b.md"))).toBeUndefined()
})
