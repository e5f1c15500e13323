import { describe, expect, test } from "vitest"
import { createAttachmentPart } from "./attachments.ts"
import { reduceAcpSessionUpdate, reduceAcpSessionUpdates } from "./reducer.ts"
import { createEmptyAcpTimeline, upsertTimelineItem } from "./timeline.ts"
import type { AcpMessagePart, AcpTimeline, AcpTimelineItem } from "./types.ts"

const text = (value: string) => ({ type: "text", text: value })
const says = (value: string, messageId?: string) => ({
  sessionUpdate: "agent_message_chunk",
  content: text(value),
  ...(messageId && { messageId }),
})
const thinks = (value: string, messageId?: string) => ({
  ...says(value, messageId),
  sessionUpdate: "agent_thought_chunk",
})
const asks = (value: string) => ({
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

describe("order and segments", () => {
  test.each<[string, object[], string[]]>([
    ["chunks of a message join", [says("Hel", "m"), says("lo", "m")], ["m:0 Hello"]],
    [
      "a tool call cuts the text in two",
      [says("Hel", "m"), tool("t"), says("lo", "m")],
      ["m:0 Hel", "tool:t t pending", "m:1 lo"],
    ],
    ["a chunk without id goes on with the open text", [says("Hel", "m"), says("lo")], ["m:0 Hello"]],
    [
      "a call that the model wrote in its words is shown once",
      [
        says('I look.\n\n```json\n{"name": "read", "arguments": {"path": "a"}}\n```', "m"),
        tool("t", { title: "read: a" }),
        says(
          "<tool_call>\n<function=read>\n<parameter=path>\na\n</parameter>\n</function>\n</tool_call>",
          "n",
        ),
        tool("u", { title: "read: a" }),
      ],
      ["m:0 I look.", "tool:t read: a pending", "n:0 ", "tool:u read: a pending"],
    ],
    [
      "one that is only told of stays",
      [says('A call is {"name": "read", "arguments": {}}, so:', "m"), tool("t", { title: "read: a" })],
      ['m:0 A call is {"name": "read", "arguments": {}}, so:', "tool:t read: a pending"],
    ],
    [
      "one that no tool can read stays",
      [says('So: {"name": "search", "arguments": {"query": "a"}}', "m"), tool("t", { title: "search: ?" })],
      ['m:0 So: {"name": "search", "arguments": {"query": "a"}}', "tool:t search: ? pending"],
    ],
    [
      "after a tool call it begins a message of its own",
      [says("Hel", "m"), tool("t"), says("lo"), says("!")],
      ["m:0 Hel", "tool:t t pending", "assistant:message:2:0 lo!"],
    ],
    [
      "a summary has its place above the reply that goes by it",
      [asks("a"), { sessionUpdate: "summary", messageId: "m" }, says("Hello", "m")],
      ["a:0 a", "summary:m", "m:0 Hello"],
    ],
    [
      "metadata closes nothing",
      [says("Hel", "m"), { sessionUpdate: "usage_update", used: 1 }, says("lo", "m")],
      ["m:0 Hello"],
    ],
    [
      "each piece of thinking stays a block, and belongs to the message that it interrupts",
      [says("a", "m"), thinks("x"), thinks("y", "m")],
      ["m:0 a", "thought:m x|y"],
    ],
    [
      "a text that was cut goes on where it stopped, without what was waited for",
      [
        says("Hel", "m"),
        tool("wait", { status: "in_progress" }),
        { sessionUpdate: "tool_call_update", toolCallId: "wait", status: "completed" },
        { ...says("l", "n"), goesOn: true },
        { ...says("o", "n"), goesOn: true },
      ],
      ["m:0 Hello"],
    ],
    [
      "that another model continues such a text stays visible",
      [
        says("Hel", "m"),
        tool("ask", { title: "ask instead: small (Acme)", status: "completed" }),
        { ...says("lo", "n"), goesOn: true },
      ],
      ["m:0 Hello", "tool:ask ask instead: small (Acme) completed"],
    ],
    [
      "a call that stands ahead of such a text stays",
      [
        says("Hel", "m"),
        tool("waiter", { status: "in_progress" }),
        { ...says("lo", "n"), goesOn: true },
        { sessionUpdate: "tool_call_update", toolCallId: "waiter", status: "completed" },
      ],
      ["m:0 Hello", "tool:waiter waiter completed"],
    ],
    [
      "what was thought in between stands with the thoughts above it",
      [thinks("x", "m"), says("Hel", "m"), thinks("y", "n"), { ...says("lo", "n"), goesOn: true }],
      ["thought:m x|y", "m:0 Hello"],
    ],
    [
      "the plan keeps its place",
      [{ sessionUpdate: "plan", entries: [1] }, says("a", "m"), { sessionUpdate: "plan", entries: "no" }],
      ["plan:current", "m:0 a"],
    ],
    [
      "a message named like a built-in property is a message",
      [says("a", "constructor"), says("b", "constructor")],
      ["constructor:0 ab"],
    ],
    [
      "a question that is repeated after a later one is a question of its own",
      [asks("q"), asks("r"), says("a", "m"), asks("q"), says("b", "n")],
      ["q:0 q", "r:0 r", "m:0 a", "q:1 q", "n:0 b"],
    ],
    [
      "a user's text stays one text, followed by the files",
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
      "a status alone changes nothing else",
      tool("t", { status: "in_progress" }),
      { title: "Read", status: "running", input: 1, outputParts: [{ kind: "markdown", text: "a" }] },
    ],
    ["a status that isn't known waits", tool("t", { status: "cancelled" }), { status: "pending" }],
    ["an empty list clears the output", tool("t", { content: [] }), { outputParts: [], title: "Read" }],
    ["null counts as given", tool("t", { rawInput: null, locations: null }), { input: null, locations: [] }],
    [
      "streamed output is added",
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

  test("what was replayed once stays history", () => {
    const replayed = reduceAcpSessionUpdate(empty, { sessionId: "s", update: started }, { historical: true })
    expect(fold([tool("t", { status: "completed" })], replayed).itemsById.get("tool:t")).toMatchObject({
      historical: true,
    })
  })
})

describe("the echo of a prompt", () => {
  const file = { uri: "/staged/f", name: "f", stagingId: "1" }
  const access = {
    status: "available",
    identity: "i",
    mimeType: "text/plain",
    target: { kind: "remote", url: "", ref: { sessionKey: "s", generation: 1, uri: "" } },
  } as const
  const echo = upsertTimelineItem(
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

  test("gives way to the agent's copy, piece by piece, and its file stays available", () => {
    const confirmed = fold([chunk(text("hi!"))], echo)
    expect(shown(confirmed)).toEqual(["u:0 hi!|<f>"])
    expect(confirmed.itemsById.get("u:0")).toMatchObject({ optimistic: false, userPromptTextBlocks: ["hi"] })

    const whole = fold(
      [{ sessionUpdate: "user_message", messageId: "u", content: [text("hi?"), link] }],
      echo,
    )
    expect(shown(whole)).toEqual(["u:0 hi?|<f>"])
    expect(whole.itemsById.get("u:0")).toMatchObject({
      userPromptTextBlocks: ["hi"],
      parts: [{ kind: "markdown" }, { access }],
    })
  })

  test("shows the files that a model without eyes is told about, and has the text by which the turn is found", () => {
    const { name: fileName, ...rest } = file
    const description = { ...text("A lake"), _meta: { tarvo: { described: [{ ...rest, fileName }] } } }
    for (const before of [echo, empty]) {
      const confirmed = fold([chunk(text("hi")), chunk(description)], before)
      expect(shown(confirmed)).toEqual(["u:0 hi|<f>"])
      expect(confirmed.itemsById.get("u:0")).toMatchObject({ userPromptTextBlocks: ["hi", "A lake"] })
    }
  })

  test("is there once when the agent's copy comes twice", () => {
    for (const before of [echo, empty]) {
      const once = fold([chunk(text("hi")), chunk(link)], before)
      const twice = fold([chunk(text("hi")), chunk(link)], once)
      expect(shown(twice)).toEqual(["u:0 hi|<f>"])
      expect(twice.itemsById.get("u:0")).toEqual(once.itemsById.get("u:0"))
    }
  })

  test("is confirmed in its place, also after the reply has begun", () => {
    const replayed = fold([says("a", "m"), tool("t"), chunk(text("hi")), chunk(link), says("b", "m")], echo)
    expect(shown(replayed)).toEqual(["u:0 hi|<f>", "m:0 a", "tool:t t pending", "m:1 b"])
  })
})

test("what brings nothing new answers the same timeline", () => {
  const timeline = fold([says("a", "m")])
  const foreign = { sessionId: "other", update: says("b", "m") }
  expect(reduceAcpSessionUpdate(timeline, foreign)).toBe(timeline)
  const empties = [
    { sessionUpdate: "user_message", content: [] },
    { sessionUpdate: "agent_message_chunk" },
    tool(""),
    { sessionUpdate: "constructor" },
  ]
  expect(fold(empties, timeline)).toBe(timeline)
})

test("metadata keeps what an update doesn't name", () => {
  const named = fold([
    { sessionUpdate: "session_info_update", title: "T", updatedAt: "now" },
    { sessionUpdate: "session_info_update", title: null },
  ])
  expect(named.metadata).toEqual({ title: null, updatedAt: "now" })
})
