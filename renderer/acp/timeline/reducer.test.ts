import { describe, expect, test } from "vitest"
import { createAttachmentPart } from "./attachments.ts"
import { reduceAcpSessionUpdate, reduceAcpSessionUpdates } from "./reducer.ts"
import { createEmptyAcpTimeline, upsertTimelineItem } from "./timeline.ts"
import type { AcpMessagePart, AcpTimeline, AcpTimelineItem } from "./types.ts"

const text = (value: string) => ({ type: "text", text: value })
const replyChunk = (value: string, messageId?: string) => ({
  sessionUpdate: "agent_message_chunk",
  content: text(value),
  ...(messageId && { messageId }),
})
const thoughtChunk = (value: string, messageId?: string) => ({
  ...replyChunk(value, messageId),
  sessionUpdate: "agent_thought_chunk",
})
const promptChunk = (value: string) => ({
  sessionUpdate: "user_message_chunk",
  content: text(value),
  messageId: value,
})
const tool = (toolCallId: string, fields = {}) => ({ sessionUpdate: "tool_call", toolCallId, ...fields })

const empty = createEmptyAcpTimeline("s", 1)
const fold = (updates: object[], timeline = empty) =>
  reduceAcpSessionUpdates(
    timeline,
    updates.map(update => ({ notification: { sessionId: "s", update } })),
  )

function partText(part: AcpMessagePart): string {
  if (part.kind === "markdown") return part.text
  return part.kind === "attachment" ? `<${part.reference.name}>` : `<${part.kind}>`
}
function itemText(item: AcpTimelineItem | undefined): string {
  if (item?.kind === "message-segment" || item?.kind === "thought") {
    return `${item.id} ${item.parts.map(partText).join("|")}`
  }
  if (item?.kind !== "tool-call") return `${item?.id}`
  return [item.id, item.title, item.status, ...item.outputParts.map(partText)].join(" ")
}
const shown = (timeline: AcpTimeline) => timeline.itemOrder.map(id => itemText(timeline.itemsById.get(id)))

describe("messages and their segments", () => {
  test.each<[string, object[], string[]]>([
    ["chunks of a message are joined", [replyChunk("Hel", "m"), replyChunk("lo", "m")], ["m:0 Hello"]],
    [
      "a tool call splits the text into two segments",
      [replyChunk("Hel", "m"), tool("t"), replyChunk("lo", "m")],
      ["m:0 Hel", "tool:t t pending", "m:1 lo"],
    ],
    [
      "a chunk without an id continues the open message",
      [replyChunk("Hel", "m"), replyChunk("lo")],
      ["m:0 Hello"],
    ],
    [
      "a tool call that the model wrote as text is shown once",
      [
        replyChunk('I look.\n\n```json\n{"name": "read", "arguments": {"path": "a"}}\n```', "m"),
        tool("t", { title: "read: a" }),
        replyChunk(
          "<tool_call>\n<function=read>\n<parameter=path>\na\n</parameter>\n</function>\n</tool_call>",
          "n",
        ),
        tool("u", { title: "read: a" }),
      ],
      ["m:0 I look.", "tool:t read: a pending", "n:0 ", "tool:u read: a pending"],
    ],
    [
      "a tool call that is quoted within a text stays there",
      [replyChunk('A call is {"name": "read", "arguments": {}}, so:', "m"), tool("t", { title: "read: a" })],
      ['m:0 A call is {"name": "read", "arguments": {}}, so:', "tool:t read: a pending"],
    ],
    [
      "a tool call whose arguments the tool can't read stays in the text",
      [
        replyChunk('So: {"name": "search", "arguments": {"query": "a"}}', "m"),
        tool("t", { title: "search: ?" }),
      ],
      ['m:0 So: {"name": "search", "arguments": {"query": "a"}}', "tool:t search: ? pending"],
    ],
    [
      "after a tool call, a chunk without an id begins a new message",
      [replyChunk("Hel", "m"), tool("t"), replyChunk("lo"), replyChunk("!")],
      ["m:0 Hel", "tool:t t pending", "assistant:message:2:0 lo!"],
    ],
    [
      "a summary is placed above the reply that is based on it",
      [promptChunk("a"), { sessionUpdate: "summary", messageId: "m" }, replyChunk("Hello", "m")],
      ["a:0 a", "summary:m", "m:0 Hello"],
    ],
    [
      "metadata doesn't split a message",
      [replyChunk("Hel", "m"), { sessionUpdate: "usage_update", used: 1 }, replyChunk("lo", "m")],
      ["m:0 Hello"],
    ],
    [
      "each chunk of reasoning stays a part of its own, in the message that it interrupts",
      [replyChunk("a", "m"), thoughtChunk("x"), thoughtChunk("y", "m"), replyChunk("b", "m")],
      ["m:0 a", "thought:m x|y", "m:1 b"],
    ],
    [
      "a continued text is joined to the interrupted one, and the wait in between is removed",
      [
        replyChunk("Hel", "m"),
        tool("wait", { status: "in_progress" }),
        { sessionUpdate: "tool_call_update", toolCallId: "wait", status: "completed" },
        { ...replyChunk("l", "n"), goesOn: true },
        { ...replyChunk("o", "n"), goesOn: true },
      ],
      ["m:0 Hello"],
    ],
    [
      "the notice that a fallback model continues a text stays",
      [
        replyChunk("Hel", "m"),
        tool("ask", { title: "ask instead: small (Acme)", status: "completed" }),
        { ...replyChunk("lo", "n"), goesOn: true },
      ],
      ["m:0 Hello", "tool:ask ask instead: small (Acme) completed"],
    ],
    [
      "a call that is still running when a text is continued stays",
      [
        replyChunk("Hel", "m"),
        tool("waiter", { status: "in_progress" }),
        { ...replyChunk("lo", "n"), goesOn: true },
        { sessionUpdate: "tool_call_update", toolCallId: "waiter", status: "completed" },
      ],
      ["m:0 Hello", "tool:waiter waiter completed"],
    ],
    [
      "reasoning before a continued text is joined to the earlier reasoning",
      [
        thoughtChunk("x", "m"),
        replyChunk("Hel", "m"),
        thoughtChunk("y", "n"),
        { ...replyChunk("lo", "n"), goesOn: true },
      ],
      ["thought:m x|y", "m:0 Hello"],
    ],
    [
      "the plan keeps its place",
      [
        { sessionUpdate: "plan", entries: [1] },
        replyChunk("a", "m"),
        { sessionUpdate: "plan", entries: "no" },
      ],
      ["plan:current", "m:0 a"],
    ],
    [
      "a message's id may be the name of a built-in property",
      [replyChunk("a", "constructor"), replyChunk("b", "constructor")],
      ["constructor:0 ab"],
    ],
    [
      "a prompt that is repeated after a later one is a new message",
      [promptChunk("q"), promptChunk("r"), replyChunk("a", "m"), promptChunk("q"), replyChunk("b", "n")],
      ["q:0 q", "r:0 r", "m:0 a", "q:1 q", "n:0 b"],
    ],
    [
      "the text chunks of a prompt are joined, followed by its files",
      [
        { sessionUpdate: "user_message_chunk", messageId: "u", content: text("a") },
        {
          sessionUpdate: "user_message_chunk",
          messageId: "u",
          content: { type: "resource_link", uri: "/x/f.md" },
        },
        { sessionUpdate: "user_message_chunk", messageId: "u", content: text("b") },
      ],
      ["u:0 ab|<f.md>"],
    ],
  ])("%s", (_name, updates, expected) => {
    expect(shown(fold(updates))).toEqual(expected)
  })
})

describe("tool calls", () => {
  const output = (value: string) => ({ type: "content", content: text(value) })
  const started = tool("t", {
    title: "Read",
    rawInput: 1,
    content: [output("a")],
    locations: [{ path: "p" }],
  })

  test.each<[string, object, object]>([
    [
      "a new status changes nothing else",
      tool("t", { status: "in_progress" }),
      { title: "Read", status: "running", input: 1, outputParts: [{ kind: "markdown", text: "a" }] },
    ],
    ["an unknown status counts as pending", tool("t", { status: "cancelled" }), { status: "pending" }],
    ["an empty list clears the output", tool("t", { content: [] }), { outputParts: [], title: "Read" }],
    [
      "null replaces the earlier value",
      tool("t", { rawInput: null, locations: null }),
      { input: null, locations: [] },
    ],
    [
      "streamed output is appended",
      { sessionUpdate: "tool_call_content_chunk", toolCallId: "t", content: output("b") },
      {
        outputParts: [
          { kind: "markdown", text: "a" },
          { kind: "markdown", text: "b" },
        ],
      },
    ],
  ])("%s", (_name, update, expected) => {
    expect(fold([started, update]).itemsById.get("tool:t")).toMatchObject(expected)
  })

  test("streamed output of an unknown call shows the call as running", () => {
    const update = { sessionUpdate: "tool_call_content_chunk", toolCallId: "t", content: output("b") }
    expect(shown(fold([update]))).toEqual(["tool:t t running b"])
  })

  test("a replayed call stays historical after an update", () => {
    const replayed = reduceAcpSessionUpdate(empty, { sessionId: "s", update: started }, { historical: true })
    expect(fold([tool("t", { status: "completed" })], replayed).itemsById.get("tool:t")).toMatchObject({
      historical: true,
    })
  })
})

describe("an optimistic prompt", () => {
  const file = { uri: "/staged/f", name: "f", stagingId: "1" }
  const access = {
    status: "available",
    identity: "i",
    mimeType: "text/plain",
    target: { kind: "remote", url: "", ref: { sessionKey: "s", generation: 1, uri: "" } },
  } as const
  const optimistic = upsertTimelineItem(
    { ...empty, openMessageSegments: new Map([["u", "u:0"]]), segmentCounts: new Map([["u", 1]]) },
    {
      kind: "message-segment",
      id: "u:0",
      role: "user",
      messageId: "u",
      segmentIndex: 0,
      blockCount: 0,
      optimistic: true,
      userPromptTextBlocks: ["hi"],
      userPromptTextBlocksOptimistic: true,
      parts: [
        { kind: "markdown", text: "hi" },
        { ...createAttachmentPart({ messageId: "u", segmentIndex: 0, blockIndex: 1, ...file }), access },
      ],
    },
  )
  const chunk = (content: object) => ({ sessionUpdate: "user_message_chunk", messageId: "u", content })
  const link = { type: "resource_link", ...file, _meta: { tarvo: { stagingId: "1" } } }

  test("is replaced by the agent's copy, and its file stays available", () => {
    const confirmed = fold([chunk(text("hi!"))], optimistic)
    expect(shown(confirmed)).toEqual(["u:0 hi!|<f>"])
    expect(confirmed.itemsById.get("u:0")).toMatchObject({ optimistic: false, userPromptTextBlocks: ["hi"] })

    const whole = fold(
      [{ sessionUpdate: "user_message", messageId: "u", content: [text("hi?"), link] }],
      optimistic,
    )
    expect(shown(whole)).toEqual(["u:0 hi?|<f>"])
    expect(whole.itemsById.get("u:0")).toMatchObject({
      userPromptTextBlocks: ["hi"],
      parts: [{ kind: "markdown" }, { access }],
    })
  })

  test("shows files that were described for a model without vision support, not the descriptions", () => {
    const { name: fileName, ...rest } = file
    const description = { ...text("A lake"), _meta: { tarvo: { described: [{ ...rest, fileName }] } } }
    for (const before of [optimistic, empty]) {
      const confirmed = fold([chunk(text("hi")), chunk(description)], before)
      expect(shown(confirmed)).toEqual(["u:0 hi|<f>"])
      expect(confirmed.itemsById.get("u:0")).toMatchObject({ userPromptTextBlocks: ["hi", "A lake"] })
    }
  })

  test("isn't duplicated if the agent's copy arrives twice", () => {
    for (const before of [optimistic, empty]) {
      const once = fold([chunk(text("hi")), chunk(link)], before)
      const twice = fold([chunk(text("hi")), chunk(link)], once)
      expect(shown(twice)).toEqual(["u:0 hi|<f>"])
      expect(twice.itemsById.get("u:0")).toEqual(once.itemsById.get("u:0"))
    }
  })

  test("is confirmed in its place, even after the reply has begun", () => {
    const replayed = fold(
      [replyChunk("a", "m"), tool("t"), chunk(text("hi")), chunk(link), replyChunk("b", "m")],
      optimistic,
    )
    expect(shown(replayed)).toEqual(["u:0 hi|<f>", "m:0 a", "tool:t t pending", "m:1 b"])
  })
})

test("an update that changes nothing returns the same timeline", () => {
  const timeline = fold([replyChunk("a", "m")])
  const foreign = { sessionId: "other", update: replyChunk("b", "m") }
  expect(reduceAcpSessionUpdate(timeline, foreign)).toBe(timeline)
  const empties = [
    { sessionUpdate: "user_message", content: [] },
    { sessionUpdate: "agent_message_chunk" },
    tool(""),
    { sessionUpdate: "constructor" },
  ]
  expect(fold(empties, timeline)).toBe(timeline)
})

test("a metadata update keeps the earlier fields that it doesn't contain", () => {
  const named = fold([
    { sessionUpdate: "session_info_update", title: "T", updatedAt: "now" },
    { sessionUpdate: "session_info_update", title: null },
  ])
  expect(named.metadata).toEqual({ title: null, updatedAt: "now" })
})
