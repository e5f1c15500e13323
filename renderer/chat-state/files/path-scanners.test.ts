import { expect, test } from "vitest"
import { extractMediaUrls } from "./file-urls.ts"
import { extractMarkdownImageRefs } from "./markdown-images.ts"
import {
  extractFileUrls,
  extractLocalFileRefs,
  extractMediaRefs,
  findMessageFileReferences,
  type MediaRef,
} from "./path-scanners.ts"

const paths = (refs: MediaRef[]) => refs.map(({ filePath }) => filePath)

test.each([
  ["a MEDIA: line and the bare path are one file", "MEDIA:/a/b.png lies in /a/b.png", ["/a/b.png"]],
  ["a MEDIA: path may contain spaces", "Done.\nMEDIA:~/my cat.png", ["~/my cat.png"]],
  ["a quoted MEDIA: path", `MEDIA:"/Ann's cats (2).odt"\nMEDIA:'/c.md'`, ["/Ann's cats (2).odt", "/c.md"]],
  [
    "punctuation after a path",
    "See /a/b.pdf. And (/a/c.md), “/a/d.csv”。",
    ["/a/b.pdf", "/a/c.md", "/a/d.csv"],
  ],
  ["extensions of four letters", "/a/b.docx /a/c.xlsx /a/d.html", ["/a/b.docx", "/a/c.xlsx", "/a/d.html"]],
  ["a .tar.gz file is found as .tar", "/a/b.tar.gz", ["/a/b.tar"]],
  ["a Windows path", "in C:\\work\\Report.PDF now", ["C:\\work\\Report.PDF"]],
  [
    "a skill's folder whose name looks like a file",
    "Read ~/.brantlix/skills/my.pdfs, please",
    ["~/.brantlix/skills/my.pdf", "~/.brantlix/skills/my.pdfs"],
  ],
  ["a folder within a skill", "/home/a/.brantlix/skills/cats/data", []],
  ["URLs, relative paths and other extensions are ignored", "https://x.org/a/b.png a/b.png 1/2.mdx", []],
])("finding files in a reply: %s", (_name, text, expected) => {
  expect(paths(extractMediaRefs(text))).toEqual(expected)
})

test("local HTML files in the history are ignored", () => {
  expect(paths(extractLocalFileRefs("/a/b.html /a/c.md MEDIA:/a/d.htm"))).toEqual(["/a/c.md"])
})

test.each([
  ["an extension in capitals, but not in mixed case", "/a/B.PDF /a/c.Pdf", ["/a/B.PDF"]],
  ["spaces in a Windows path", "See C:\\My files\\a b.xlsx, please", ["C:\\My files\\a b.xlsx"]],
  ["a Chinese full stop", "文件在 /a/报告.md。", ["/a/报告.md"]],
  ["images are ignored", "/a/b.png MEDIA:/a/c.md /a/c.md", ["/a/c.md"]],
  ["a skill's folder", "~/.brantlix/skills/cats and ~/.brantlix/skills/dogs/x", ["~/.brantlix/skills/cats"]],
])("finding documents in a message: %s", (_name, text, expected) => {
  expect(paths(findMessageFileReferences(text))).toEqual(expected)
})

test("URLs of files and images are found in links and in plain text", () => {
  const text =
    "![x](https://x.org/view?id=1) https://x.org/a.tar.gz. https://x.org/b.png?size=2, https://x.org/c"
  const files = ["https://x.org/a.tar.gz", "https://x.org/b.png?size=2"]
  expect(extractFileUrls(text).map(({ externalUrl }) => externalUrl)).toEqual(files)
  expect([...extractMediaUrls(text)]).toEqual([...files, "https://x.org/view?id=1"])
})

test.each([
  ["![My cat](file:///a/my%20cat.png)", { filePath: "/a/my cat.png", fileName: "My cat" }],
  ["![](</a/100%.png> 'Title')", { filePath: "/a/100%.png", fileName: "image" }],
  ["![](out/cat.webp)", { filePath: "out/cat.webp", mimeType: "image/webp" }],
  ["![](/api/chat/media/1)", { gatewayUrl: "/api/chat/media/1", source: "gateway-media" }],
  ["![](https://x.org/a.png)", undefined],
])("finds the file of the Markdown image %s, unless it is on the web", (text, expected) => {
  const [found] = extractMarkdownImageRefs(text)
  if (expected) expect(found).toMatchObject(expected)
  else expect(found).toBeUndefined()
})
