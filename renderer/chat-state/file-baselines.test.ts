import { expect, test } from "vitest"
import { attachBaselines, baselineOf } from "./file-baselines.ts"
import type { ChatMessage } from "./types.ts"

const call = (id: string, path: string): ChatMessage => ({
  role: "assistant",
  content: [{ type: "toolCall", id, name: "write", arguments: { path, content: "new" } }],
})
const result = (toolCallId: string, details: object): ChatMessage => ({
  role: "toolResult",
  toolCallId,
  details,
})

test("a file's baseline is its content before the turn", () => {
  const messages = attachBaselines([
    call("1", "/a"),
    result("1", { modified: 1, before: "old" }),
    call("2", "/a"),
    result("2", { modified: 1, before: "between" }),
    call("3", "constructor"),
    result("3", { added: 1 }),
    call("4", "film"),
    result("4", { modified: 1 }),
    call("5", "/refused"),
    result("5", { status: "failed" }),
  ])
  expect(baselineOf(messages, "/a")).toEqual({ status: "ok", content: "old" })
  expect(baselineOf(messages, "constructor")).toEqual({ status: "missing" })
  expect(baselineOf(messages, "/w/film", "/w")).toMatchObject({ status: "unavailable" })
  expect(baselineOf(messages, "/refused")).toBeUndefined()
})
