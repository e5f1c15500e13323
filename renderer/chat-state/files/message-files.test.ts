import { expect, onTestFinished, test, vi } from "vitest"
import { fakeHost } from "../../core/stores/testing/fake-host.ts"
import { resolveToolFilePath } from "../../files/writing-tools.ts"
import type { AttachedFile, ChatMessage } from "../types.ts"
import { dedupeAttachments, mergeAttachedFiles } from "./attached-files.ts"
import { toolResultAttachments } from "./event-files.ts"
import { loadMissingPreviews } from "./load-missing-previews.ts"
import { attachMessageRefFiles } from "./message-files.ts"
import { attachToolArgumentFiles } from "./tool-paths.ts"
import { attachToolResultFiles, liveToolResultFiles } from "./tool-results.ts"

const call = (name: string, input: object): ChatMessage => ({
  role: "assistant",
  content: [{ type: "toolCall", id: "call-1", name, arguments: input }],
})
const result = (toolName: string, content: ChatMessage["content"], more = {}): ChatMessage => ({
  role: "toolResult",
  toolCallId: "call-1",
  toolName,
  content,
  ...more,
})
const assistantMessage = (content: string): ChatMessage => ({ role: "assistant", content })
const userMessage = (content: string): ChatMessage => ({ role: "user", content })
const image = (data: string) => ({
  type: "image",
  source: { type: "base64", media_type: "image/png", data },
})
const placesOf = ({ _attachedFiles = [] }: ChatMessage) =>
  _attachedFiles.map(file => file.filePath ?? file.externalUrl ?? file.preview)

test.each<[string, ChatMessage[], unknown[][]]>([
  [
    "a written file is attached to the reply",
    [call("write", { path: "out/a.md" }), result("write", "Written"), assistantMessage("Done")],
    [[], [], ["/work/out/a.md"]],
  ],
  [
    "a failed write attaches none",
    [
      call("write", { path: "a.md" }),
      result("write", "No room", { isError: true }),
      assistantMessage("Sorry"),
    ],
    [[], [], []],
  ],
  [
    "both images of one call are attached, the first with the path from the call",
    [call("image_generate", { path: "/a/cat.png" }), result("image_generate", [image("AA"), image("BB")])],
    [[], [], ["/a/cat.png", "data:image/png;base64,BB"]],
  ],
  [
    "a stopped turn keeps its files",
    [
      call("write", { path: "a.md" }),
      result("write", "Written"),
      userMessage("And now?"),
      assistantMessage("Nothing"),
    ],
    [[], [], ["/work/a.md"], [], []],
  ],
  [
    "an image that was only read isn't attached",
    [call("read", { path: "/a/cat.png" }), result("read", [image("AA")]), assistantMessage("A cat")],
    [[], [], []],
  ],
  [
    "an image URL that the reply shows itself isn't attached",
    [
      call("lumarix_draw", {}),
      result("lumarix_draw", '{"outputUrls":["https://x.org/a.png","https://x.org/b.png"]}'),
      assistantMessage("![](https://x.org/a.png)"),
    ],
    [[], [], ["https://x.org/b.png"]],
  ],
])("files from tool results: %s", (_name, messages, expected) => {
  expect(attachToolResultFiles(messages, "/work/").map(placesOf)).toEqual(expected)
})

test("attachments of a prompt stay with it, files that the texts mention go to the reply", () => {
  const question = userMessage(
    "Compare it with /a/b.pdf [media attached: /sent/1.png (image/png) | /sent/1.png]",
  )
  const messages = attachMessageRefFiles(
    [question, assistantMessage("The same as https://x.org/c.csv ![](d.png)")],
    "/w",
  )
  expect(messages.map(placesOf)).toEqual([["/sent/1.png"], ["https://x.org/c.csv", "/w/d.png", "/a/b.pdf"]])
})

test("files described for a model are attached to the prompt under their original names", () => {
  const note =
    "\n[系统已使用 doubao-seed 理解。]\nA cat (sleeping): nice\n[Current uploaded media files for tool/skill use.]\n"
  const question = userMessage(
    `Look${note}my cat (1).png (image/png): /staged/1.png\na.pdf (application/pdf): /staged/2.pdf`,
  )
  const [prompt, reply] = attachMessageRefFiles([question, assistantMessage("A cat")])
  expect(prompt!._attachedFiles).toMatchObject([
    { filePath: "/staged/1.png", fileName: "my cat (1).png", mimeType: "image/png" },
    { filePath: "/staged/2.pdf", fileName: "a.pdf" },
  ])
  expect(placesOf(reply!)).toEqual([])
})

test("files sent from the ACP page are attached, paths in the page's own blocks are ignored", () => {
  const files = [{ uri: "/sent/1.png", mimeType: "image/png", fileName: "cat.png" }]
  const question = {
    ...userMessage(
      "Look\n[Resource link] /sent/2.pdf\n[TESSRO_INTERNAL_SKILL_ROUTING]/s/a.md[/TESSRO_INTERNAL_SKILL_ROUTING]",
    ),
    files,
  }
  const [prompt, reply] = attachMessageRefFiles([question, assistantMessage("A cat")])
  expect(prompt!._attachedFiles).toMatchObject([{ filePath: "/sent/1.png", fileName: "cat.png" }])
  expect(placesOf(reply!)).toEqual([])
})

test("a tool's files are found in its call and its result while the reply is streamed", () => {
  const written = liveToolResultFiles(
    result("edit", "Changed"),
    [null, assistantMessage("Now"), call("edit", { file: "a.md" })],
    "/w",
  )
  expect(written).toMatchObject([{ filePath: "/w/a.md", userVisible: true }])
  const started = {
    type: "tool.started",
    runId: "1",
    toolCallId: "2",
    name: "write",
    args: { path: "b.md" },
  } as const
  const ended = {
    ...started,
    type: "tool.completed",
    result: { stdout: "see /w/c.csv, /w/d.md", stderr: "/w/c.csv" },
  } as const
  expect(toolResultAttachments(ended, [started], "/w").map(file => file.filePath)).toEqual([
    "/w/b.md",
    "/w/c.csv",
    "/w/d.md",
  ])
})

test("a call's files are found in several arguments, and a failed call has none", () => {
  const send = call("send", { attachments: [{ file_path: "/a.pdf" }, { path: " " }], file: "b.md" })
  const messages = [send, { ...send, _failedCalls: ["call-1"] }, assistantMessage("Done")]
  const [first, ...others] = attachToolArgumentFiles(messages, "/w")
  expect(placesOf(first!)).toEqual(["/w/b.md", "/a.pdf"])
  expect(others).toEqual(messages.slice(1))
})

test.each([
  ["out/a.md", "C:\\work", "C:\\work\\out\\a.md"],
  ["./out//a.md", "/home/u/ws/", "/home/u/ws/out/a.md"],
  ["~/a.md", "/home/u", "~/a.md"],
  ["a.md", " ", "a.md"],
])("resolves the path %s in the workspace %s", (path, workspace, expected) => {
  expect(resolveToolFilePath(path, workspace)).toBe(expected)
})

const file = (more: Partial<AttachedFile>): AttachedFile => ({
  fileName: "image",
  mimeType: "image/png",
  fileSize: 0,
  preview: null,
  ...more,
})

test("attachments with the same path are merged, images without a path only if they are identical", () => {
  const [one, two] = [file({ preview: "data:1" }), file({ preview: "data:2" })]
  expect(mergeAttachedFiles([one], [two, one])).toEqual([one, two])
  expect(dedupeAttachments([one, two, one])).toEqual([one, two])
  const known = file({ filePath: "C:\\A\\b.png" })
  expect(
    mergeAttachedFiles([known], [file({ filePath: "c:/a/B.png", preview: "data:3", fileSize: 4 })]),
  ).toEqual([{ ...known, preview: "data:3", fileSize: 4 }])
})

test("a preview that never arrives is requested four times", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const host = fakeHost()
  host.responses["media.thumbnails"] = { "/a.pdf": { preview: null, fileSize: 7 } }
  const files = [file({ filePath: "/gone.png" }), file({ filePath: "/a.pdf", mimeType: "application/pdf" })]
  const isChanged = loadMissingPreviews([{ role: "assistant", _attachedFiles: files }])
  await vi.runAllTimersAsync()
  expect(await isChanged).toBe(true)
  expect(host.sent("media.thumbnails")).toHaveLength(4)
  expect(files).toMatchObject([{ previewStatus: "unavailable" }, { fileSize: 7 }])
})
