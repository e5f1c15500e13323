import { expect, test } from "vitest"
import type { ChatMessage } from "../chat-state/types.ts"
import { collectFileChanges, computeDiffStats } from "./file-changes.ts"

const call = (name: string, input: unknown): ChatMessage => ({
  role: "assistant",
  content: [{ type: "tool_use", id: "id", name, input }],
})
const prompt: ChatMessage = { role: "user", content: "Go" }

const filesOf = (...messages: ChatMessage[]) =>
  collectFileChanges([prompt, ...messages], 0, messages.length).map(file => ({
    path: file.filePath,
    action: file.action,
    stats: computeDiffStats(file),
  }))

test("a file written and then edited counts by its edits, and is listed at its last change", () => {
  const messages = [
    call("write_file", { file_path: "a.md", contents: "1\n2\n" }),
    call("Write", { path: "b.md", content: "" }),
    call("str_replace", { path: "a.md", old_str: "1", new_str: "3", edits: [{}, null, { search: "2" }] }),
  ]
  expect(filesOf(...messages)).toEqual([
    { path: "b.md", action: "created", stats: { added: 0, removed: 0 } },
    { path: "a.md", action: "modified", stats: { added: 1, removed: 2 } },
  ])
})

test("unknown tools only name files, and only paths with an extension count", () => {
  const paths = [{ path: "a.md" }, { path: "/etc" }, null]
  expect(filesOf(...paths.map(input => call("convert", input)))).toEqual([
    { path: "a.md", action: "modified", stats: undefined },
  ])
  expect(filesOf(call("read", { path: "a.md" }))).toEqual([])
})

test("a patch changes each of its files", () => {
  const input = `*** Begin Patch
*** Add File: a.md
+1
*** Update File: b.md
*** Move to: c.md
@@
-1
+2
+3
*** Delete File: d.md
*** End Patch`
  expect(filesOf(call("apply_patch", { input }))).toEqual([
    { path: "a.md", action: "created", stats: { added: 1, removed: 0 } },
    { path: "c.md", action: "modified", stats: { added: 2, removed: 1 } },
  ])
})

test("a file's state before the turn decides whether a write created or modified it", () => {
  const messages = [prompt, call("write", { path: "a.md", content: "1\n2\n" })]
  const collect = (baseline: Parameters<typeof collectFileChanges>[3]) =>
    collectFileChanges(messages, 0, 9, baseline).map(file => [file.action, computeDiffStats(file)])
  expect(collect(() => ({ status: "ok", content: "1\n" }))).toEqual([["modified", { added: 1, removed: 0 }]])
  expect(collect(() => ({ status: "missing" }))).toEqual([["created", { added: 2, removed: 0 }]])
  expect(collect(() => ({ status: "unavailable", reason: "" }))).toEqual([["modified", undefined]])
  expect(collectFileChanges(messages, 5, 9)).toEqual([])
})

test("relative paths belong to the workspace, and a failed call changes nothing", () => {
  const messages = [
    prompt,
    call("write", { path: "a.md", content: "2" }),
    { ...call("edit", { path: "a.md", oldText: "3" }), _failedCalls: ["id"] },
    { ...call("write", { path: "b.md", content: "" }), _failedCalls: ["id"] },
  ]
  const before = (path: string) => (path === "/w/a.md" ? { status: "ok" as const, content: "1" } : undefined)
  const files = collectFileChanges(messages, 0, 9, before, "/w")
  expect(files).toMatchObject([{ filePath: "/w/a.md", action: "modified", baseline: { content: "1" } }])
  expect(files[0]!.edits).toBeUndefined()
})
