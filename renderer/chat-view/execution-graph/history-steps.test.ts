import { expect, test } from "vitest"
import type { ChatMessage, StreamingToolRecord } from "../../chat-state/types.ts"
import { projectHistorySteps } from "./history-steps.ts"

const text = (text: string) => ({ type: "text", text })
const call = (name: string, input: object = {}, id?: string) => ({
  type: "toolCall",
  id,
  name,
  arguments: input,
})
const reply = (...content: NonNullable<Exclude<ChatMessage["content"], string>>): ChatMessage => ({
  role: "assistant",
  content,
})
const tool = (record: Partial<StreamingToolRecord>): StreamingToolRecord => ({
  ...{ id: "", name: "exec", status: "running", updatedAt: 0 },
  ...record,
})
const show = (...[sources]: Parameters<typeof projectHistorySteps>) =>
  projectHistorySteps(sources).map(({ label, status, detail }) => `${label} ${status} ${detail ?? ""}`.trim())

test("a finished turn lists all steps except the final reply", () => {
  const messages = [
    { role: "user", content: "Look" },
    reply(text("I look."), call("web_fetch", { url: "https://x.org" }, "1")),
    { role: "toolResult", toolCallId: "1", content: "…" },
    reply(text("NO_REPLY"), call("exec")),
    reply(text("Half way."), text("Done.")),
  ]
  const sources = { messages, streamingMessage: null, streamingTools: [] }
  expect(show(sources)).toEqual([
    "Message completed I look.",
    'web_fetch completed {\n "url": "https://x.org"\n}',
    "exec completed {}",
    "Message completed Half way.",
  ])
  expect(projectHistorySteps(sources)[1]).toMatchObject({ id: "1", url: "https://x.org" })
})

test("a running turn lists each tool call once, and its growing text as running", () => {
  const sources = {
    messages: [reply(text("First."))],
    streamingMessage: reply(text("Second."), text("Third"), call("exec", {}, "1"), call("read", {}, "2")),
    streamingTools: [tool({ toolCallId: "1", summary: "ok" })],
  }
  expect(show(sources)).toEqual([
    "Message completed First.",
    "Message completed Second.",
    "Message running Third",
    "exec running ok",
    "read running {}",
  ])
  expect(show({ ...sources, omitLastStreamingMessageSegment: true })).not.toContain("Message running Third")
  // A tool record without an id stands for all calls of its tool.
  expect(show({ ...sources, streamingTools: [tool({ status: "error" })] }).slice(3)).toEqual([
    "exec error",
    "read running {}",
  ])
})
