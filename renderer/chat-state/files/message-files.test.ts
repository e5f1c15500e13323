import { expect, onTestFinished, test, vi } from "vitest"
import { fakeHost } from "../../core/stores/testing/fake-host.ts"
import { resolveToolFilePath } from "../../files/writing-tools.ts"
import type { AttachedFile, ChatMessage } from "../types.ts"
import { dedupeAttachments, mergeAttachedFiles } from "./attached-files.ts"
import { toolResultAttachments } from "./event-files.ts"
import { attachMessageRefFiles } from "./message-files.ts"
import { loadMissingPreviews } from "./previews.ts"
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
const says = (content: string): ChatMessage => ({ role: "assistant", content })
const asks = (content: string): ChatMessage => ({ role: "user", content })
const image = (data: string) => ({
  type: "image",
  source: { type: "base64", media_type: "image/png", data },
})
const placesOf = ({ _attachedFiles = [] }: ChatMessage) =>
  _attachedFiles.map(file => file.filePath ?? file.externalUrl ?? file.preview)

test.each<[string, ChatMessage[], unknown[][]]>([
  [
    "a written file comes with the reply",
    [call("write", { path: "out/a.md" }), result("write", "Written"), says("Done")],
    [[], [], ["/work/out/a.md"]],
  ],
  [
    "a write that failed brings none",
    [call("write", { path: "a.md" }), result("write", "No room", { isError: true }), says("Sorry")],
    [[], [], []],
  ],
  [
    "two pictures of one tool both stay, the first where the call wanted it",
    [call("image_generate", { path: "/a/cat.png" }), result("image_generate", [image("AA"), image("BB")])],
    [[], [], ["/a/cat.png", "data:image/png;base64,BB"]],
  ],
  [
    "a turn that was stopped keeps its files",
    [call("write", { path: "a.md" }), result("write", "Written"), asks("And now?"), says("Nothing")],
    [[], [], ["/work/a.md"], [], []],
  ],
  [
    "what the agent only looked at is none",
    [call("read", { path: "/a/cat.png" }), result("read", [image("AA")]), says("A cat")],
    [[], [], []],
  ],
  [
    "an address that the reply shows itself comes once",
    [
      call("lumarix_draw", {}),
      result("lumarix_draw", '{"outputUrls":["https://x.org/a.png","https://x.org/b.png"]}'),
      says("![](https://x.org/a.png)"),
    ],
    [[], [], ["https://x.org/b.png"]],
  ],
])("the results of tools: %s", (_name, messages, expected) => {
  expect(attachToolResultFiles(messages, "/work/").map(placesOf)).toEqual(expected)
})

test("what was sent along stands beside the question alone, what was written about beside the reply too", () => {
  const question = asks("Compare it with /a/b.pdf [media attached: /sent/1.png (image/png) | /sent/1.png]")
  const messages = attachMessageRefFiles([question, says("The same as https://x.org/c.csv ![](d.png)")], "/w")
  expect(messages.map(placesOf)).toEqual([["/sent/1.png"], ["https://x.org/c.csv", "/w/d.png", "/a/b.pdf"]])
})

test("files that were described to a model stand beside the question by the names that they had", () => {
  const note =
    "\n[系统已使用 doubao-seed 理解。]\nA cat (sleeping): nice\n[Current uploaded media files for tool/skill use.]\n"
  const question = asks(
    `Look${note}my cat (1).png (image/png): /staged/1.png\na.pdf (application/pdf): /staged/2.pdf`,
  )
  const [asked, answered] = attachMessageRefFiles([question, says("A cat")])
  expect(asked!._attachedFiles).toMatchObject([
    { filePath: "/staged/1.png", fileName: "my cat (1).png", mimeType: "image/png" },
    { filePath: "/staged/2.pdf", fileName: "a.pdf" },
  ])
  expect(placesOf(answered!)).toEqual([])
})

test("what was sent along on the other chat page, and what the page itself wrote around a question", () => {
  const files = [{ uri: "/sent/1.png", mimeType: "image/png", fileName: "cat.png" }]
  const question = {
    ...asks(
      "Look\n[Resource link] /sent/2.pdf\n[TESSRO_INTERNAL_SKILL_ROUTING]/s/a.md[/TESSRO_INTERNAL_SKILL_ROUTING]",
    ),
    files,
  }
  const [asked, answered] = attachMessageRefFiles([question, says("A cat")])
  expect(asked!._attachedFiles).toMatchObject([{ filePath: "/sent/1.png", fileName: "cat.png" }])
  expect(placesOf(answered!)).toEqual([])
})

test("a tool's files are known while the reply is written, wherever its call stands", () => {
  const written = liveToolResultFiles(
    result("edit", "Changed"),
    [null, says("Now"), call("edit", { file: "a.md" })],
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

test("calls name files in many ways, and a message with none or a failed call stays itself", () => {
  const send = call("send", { attachments: [{ file_path: "/a.pdf" }, { path: " " }], file: "b.md" })
  const messages = [send, { ...send, _failedCalls: ["call-1"] }, says("Done")]
  const [first, ...others] = attachToolArgumentFiles(messages, "/w")
  expect(placesOf(first!)).toEqual(["/w/b.md", "/a.pdf"])
  expect(others).toEqual(messages.slice(1))
})

test.each([
  ["out/a.md", "C:\\work", "C:\\work\\out\\a.md"],
  ["./out//a.md", "/home/u/ws/", "/home/u/ws/out/a.md"],
  ["~/a.md", "/home/u", "~/a.md"],
  ["a.md", " ", "a.md"],
])("%s in %s", (path, workspace, expected) => {
  expect(resolveToolFilePath(path, workspace)).toBe(expected)
})

const file = (more: Partial<AttachedFile>): AttachedFile => ({
  fileName: "image",
  mimeType: "image/png",
  fileSize: 0,
  preview: null,
  ...more,
})

test("the same file is one record, two pictures without a place are two", () => {
  const [one, two] = [file({ preview: "data:1" }), file({ preview: "data:2" })]
  expect(mergeAttachedFiles([one], [two, one])).toEqual([one, two])
  expect(dedupeAttachments([one, two, one])).toEqual([one, two])
  const known = file({ filePath: "C:\\A\\b.png" })
  expect(
    mergeAttachedFiles([known], [file({ filePath: "c:/a/B.png", preview: "data:3", fileSize: 4 })]),
  ).toEqual([{ ...known, preview: "data:3", fileSize: 4 }])
})

test("a picture that never comes is asked for four times", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const host = fakeHost()
  host.answers["media.thumbnails"] = { "/a.pdf": { preview: null, fileSize: 7 } }
  const files = [file({ filePath: "/gone.png" }), file({ filePath: "/a.pdf", mimeType: "application/pdf" })]
  const isChanged = loadMissingPreviews([{ role: "assistant", _attachedFiles: files }])
  await vi.runAllTimersAsync()
  expect(await isChanged).toBe(true)
  expect(host.sent("media.thumbnails")).toHaveLength(4)
  expect(files).toMatchObject([{ previewStatus: "unavailable" }, { fileSize: 7 }])
})
