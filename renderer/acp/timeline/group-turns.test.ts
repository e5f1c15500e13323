import { expect, test } from "vitest"
import { hideWithdrawn } from "../session/withdrawn-prompts.ts"
import { createAttachmentPart } from "./attachments.ts"
import { groupTimelineTurns } from "./group-turns.ts"
import { reduceAcpSessionUpdates } from "./reducer.ts"
import { createEmptyAcpTimeline } from "./timeline.ts"
import { groupConsecutiveToolCalls, shouldCollapseToolGroup } from "./tool-groups.ts"
import type { AcpToolCallItem, AcpToolStatus } from "./types.ts"

const text = (value: string) => ({ type: "text", text: value })
const link = { type: "resource_link", uri: "/f" }
const promptChunk = (messageId: string, content: object = text("q")) => ({
  sessionUpdate: "user_message_chunk",
  messageId,
  content,
})
const replyChunk = (messageId: string, content: object = text("a")) => ({
  sessionUpdate: "agent_message_chunk",
  messageId,
  content,
})
const tool = (toolCallId: string) => ({ sessionUpdate: "tool_call", toolCallId })
const fold = (updates: object[], timeline = createEmptyAcpTimeline("s", 1)) =>
  reduceAcpSessionUpdates(
    timeline,
    updates.map(update => ({ notification: { sessionId: "s", update } })),
  )

test("a turn of the agent names its prompt and lists its files separately", () => {
  const groups = groupTimelineTurns(
    fold([
      promptChunk("1"),
      promptChunk("2", link),
      tool("t"),
      replyChunk("3", link),
      promptChunk("4"),
      replyChunk("5"),
    ]),
  )
  expect(groups).toMatchObject([
    { id: "user-group:1:0", items: [{ id: "1:0" }, { id: "2:0", parts: [] }], attachments: [{}] },
    { id: "assistant-turn:tool:t", userMessageId: "2", items: [{ id: "tool:t" }], attachments: [{}] },
    { id: "user-group:4:0" },
    { id: "assistant-turn:5:0", userMessageId: "4" },
  ])
})

test("turns whose items are unchanged stay the same objects", () => {
  const timeline = fold([promptChunk("1"), replyChunk("2", link), promptChunk("3"), replyChunk("4")])
  const before = groupTimelineTurns(timeline)
  const after = groupTimelineTurns(fold([replyChunk("4")], timeline))
  expect(after.slice(0, 3).every((group, index) => group === before[index])).toBe(true)
  expect(after[3]).not.toBe(before[3])
})

test("a withdrawn prompt is hidden together with its files", () => {
  const timeline = fold([replyChunk("1"), promptChunk("2", link), promptChunk("3")])
  const shown = groupTimelineTurns(hideWithdrawn(timeline, "2")).at(-1)
  expect(shown).toMatchObject({ items: [{ id: "3:0" }], attachments: [] })
})

const call = (
  toolCallId: string,
  status: AcpToolStatus = "completed",
  historical = false,
): AcpToolCallItem => ({
  kind: "tool-call",
  id: `tool:${toolCallId}`,
  toolCallId,
  title: "",
  status,
  outputParts: [createAttachmentPart({ messageId: "m", segmentIndex: 0, blockIndex: 0, uri: "", name: "" })],
  locations: [],
  historical,
})
const thought = { kind: "thought", id: "thought:m", messageId: "m", parts: [] } as const

test("consecutive tool calls form a group, but a fallback model's notice never joins one", () => {
  const [one, two, three] = [call("1"), call("2"), call("3")]
  const grouped = groupConsecutiveToolCalls([one, two, thought, three])
  expect(grouped).toMatchObject([{ id: "tool-group:tool:1", items: [one, two] }, thought, three])
  expect(groupConsecutiveToolCalls([one, two, three, thought])[0]).not.toBe(grouped[0])
  expect(groupConsecutiveToolCalls([one, two])[0]).toStrictEqual(grouped[0])
  const standIn = { ...call("4"), title: "ask instead: small (Acme)" }
  expect(groupConsecutiveToolCalls([standIn, one, two])).toEqual([standIn, grouped[0]])
})

test.each([
  ["a finished turn", true, [call("1", "running")], "complete", []],
  ["a running turn", false, [call("1")], "running", []],
  ["replayed calls", true, [call("1", "failed", true)], undefined, [thought]],
  ["a call that is still running", false, [call("1", "running")], undefined, []],
  ["calls followed only by reasoning", false, [call("1")], undefined, [thought]],
  ["a turn of nothing but calls", true, [call("1")], undefined, []],
] as const)("tool calls are folded by default (%s): %j", (_name, folded, group, status, after) => {
  expect(shouldCollapseToolGroup(group, status, [...group, ...after])).toBe(folded)
})
