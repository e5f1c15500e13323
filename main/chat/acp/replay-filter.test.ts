import { expect, it } from "vitest"
import { createReplayFilter } from "./replay-filter.ts"
import { type SessionUpdate, UpdateRecord } from "./update-record.ts"

const update = (sessionUpdate: string, fields: object) => ({ sessionUpdate, ...fields }) as SessionUpdate
const block = (text: string) => ({ type: "text", text })
const say = (messageId: string | undefined, text: string) =>
  update("agent_message_chunk", { messageId, content: block(text) })
const think = (text: string) => update("agent_thought_chunk", { messageId: "m1", content: block(text) })
const image = { type: "image", data: "", mimeType: "image/png" }
const show = (content: object) => update("user_message_chunk", { messageId: "u1", content })
const tool = (status?: string, fields = {}) =>
  update("tool_call_update", { toolCallId: "t1", ...(status && { status }), ...fields })
const plan = (...entries: string[]) => update("plan", { entries: entries.map(content => ({ content })) })

function recordOf(updates: SessionUpdate[]) {
  const record = new UpdateRecord(1)
  for (const one of updates)
    record.add({ sessionKey: "s", generation: 1, notification: { sessionId: "s", update: one } })
  return record
}

const cases: [name: string, known: SessionUpdate[], replayed: SessionUpdate[], fresh: SessionUpdate[]][] = [
  ["nothing of a known text", [say("m1", "Hel"), say("m1", "lo")], [say("m1", "Hello")], []],
  [
    "the rest of a text",
    [say("m1", "Hel")],
    [say("m1", "Hello"), say("m1", "!")],
    [say("m1", "lo"), say("m1", "!")],
  ],
  ["a new message", [say("m1", "a")], [say("m1", "a"), say("m2", "a")], [say("m2", "a")]],
  ["repeated text", [say("m1", "aa")], [say("m1", "a"), say("m1", "a"), say("m1", "a")], [say("m1", "a")]],
  ["nothing of another text with a known id", [say("m1", "Hello")], [say("m1", "Bye")], []],
  ["nothing of a text without an id", [], [say(undefined, "Hello")], []],
  [
    "a text around a tool",
    [say("m1", "a"), tool("completed"), say("m1", "b")],
    [say("m1", "a"), say("m1", "bc")],
    [say("m1", "c")],
  ],
  [
    "a second image",
    [show(block("hi")), show(image)],
    [show(block("hi")), show(image), show(image)],
    [show(image)],
  ],
  ["nothing of an empty prompt", [show(block(""))], [show(block(""))], []],
  ["further reasoning", [think("a")], [think("a"), think("b")], [think("b")]],
  [
    "no earlier states of a tool",
    [tool("in_progress"), tool("completed")],
    [tool("in_progress"), tool(), tool("completed")],
    [],
  ],
  ["the end of a tool", [tool("in_progress")], [tool("in_progress"), tool("completed")], [tool("completed")]],
  ["a new tool's output", [], [tool("in_progress"), tool()], [tool("in_progress"), tool()]],
  ["a plan's new state", [plan("a"), plan("a", "b")], [plan("a"), plan("a", "b"), plan("c")], [plan("c")]],
  [
    "a whole message that has changed",
    [say("m1", "Hello")],
    [
      update("agent_message", { messageId: "m1", content: [block("Hello")] }),
      update("agent_message", { messageId: "m1", content: [block("Hello!")] }),
    ],
    [update("agent_message", { messageId: "m1", content: [block("Hello!")] })],
  ],
]

it.each(cases)("a replay passes only what the page lacks: %s", (_name, known, replayed, fresh) => {
  const record = recordOf(known)
  const newPartOf = createReplayFilter(record)
  const passed = replayed.flatMap(one => {
    const news = newPartOf(one)
    if (news) record.add({ sessionKey: "s", generation: 1, notification: { sessionId: "s", update: news } })
    return news ?? []
  })
  expect(passed).toEqual(fresh)
})

it("the record merges the chunks of a text and of a tool call, but not those of reasoning", () => {
  const updates = [
    say("m1", "Hel"),
    say("m1", "lo"),
    tool("in_progress", { title: "x" }),
    tool("completed"),
    think("a"),
    think("b"),
  ]
  const kept = recordOf(updates).envelopes.map(envelope => envelope.notification.update)
  expect(kept).toEqual([say("m1", "Hello"), tool("completed", { title: "x" }), think("a"), think("b")])
})

it("a user's message that arrives twice is recorded once", () => {
  const { envelopes } = recordOf([show(block("hi")), show(block("hi"))])
  expect(envelopes.map(({ notification }) => notification.update)).toEqual([show(block("hi"))])
})
