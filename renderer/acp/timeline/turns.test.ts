import { expect, test } from "vitest"
import { hideWithdrawn } from "../session/withdrawn-prompts.ts"
import { createAttachmentPart } from "./attachments.ts"
import { reduceAcpSessionUpdates } from "./reducer.ts"
import { createEmptyAcpTimeline } from "./timeline.ts"
import { groupConsecutiveToolCalls, shouldCollapseToolGroup } from "./tool-groups.ts"
import { groupTimelineTurns } from "./turns.ts"
import type { AcpToolCallItem, AcpToolStatus } from "./types.ts"

const text = (value: string) => ({ type: "text", text: value })
const link = { type: "resource_link", uri: "/f" }
const asks = (messageId: string, content: object = text("q")) => ({
  sessionUpdate: "user_message_chunk",
  messageId,
  content,
})
const says = (messageId: string, content: object = text("a")) => ({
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

test("the agent's turns know the question that they answer, and hold their files apart", () => {
  const groups = groupTimelineTurns(
    fold([asks("1"), asks("2", link), tool("t"), says("3", link), asks("4"), says("5")]),
  )
  expect(groups).toMatchObject([
    { id: "user-group:1:0", items: [{ id: "1:0" }, { id: "2:0", parts: [] }], attachments: [{}] },
    { id: "assistant-turn:tool:t", userMessageId: "2", items: [{ id: "tool:t" }], attachments: [{}] },
    { id: "user-group:4:0" },
    { id: "assistant-turn:5:0", userMessageId: "4" },
  ])
})

test("groups whose items stayed the same are the same objects", () => {
  const timeline = fold([asks("1"), says("2", link), asks("3"), says("4")])
  const before = groupTimelineTurns(timeline)
  const after = groupTimelineTurns(fold([says("4")], timeline))
  expect(after.slice(0, 3).every((group, index) => group === before[index])).toBe(true)
  expect(after[3]).not.toBe(before[3])
})

test("a question that was withdrawn isn't shown, and its files neither", () => {
  const timeline = fold([says("1"), asks("2", link), asks("3")])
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

test("two tool calls in a row make a group, which stays the same as long as they do", () => {
  const [one, two, three] = [call("1"), call("2"), call("3")]
  const grouped = groupConsecutiveToolCalls([one, two, thought, three])
  expect(grouped).toMatchObject([{ id: "tool-group:tool:1", items: [one, two] }, thought, three])
  expect(groupConsecutiveToolCalls([one, two, three, thought])[0]).not.toBe(grouped[0])
  expect(groupConsecutiveToolCalls([one, two])[0]).toStrictEqual(grouped[0])
  const standIn = { ...call("4"), title: "ask instead: small (Acme)" }
  expect(groupConsecutiveToolCalls([standIn, one, two])).toEqual([standIn, grouped[0]])
})

test.each([
  ["a finished turn", [call("1", "running")], "complete", [], true],
  ["a running turn", [call("1")], "running", [], false],
  ["old calls", [call("1", "failed", true)], undefined, [thought], true],
  ["a call that still runs", [call("1", "running")], undefined, [], false],
  ["calls followed by a thought alone", [call("1")], undefined, [thought], false],
  ["nothing but calls", [call("1")], undefined, [], true],
] as const)("%s: folded %j", (_name, group, status, after, folded) => {
  expect(shouldCollapseToolGroup(group, status, [...group, ...after])).toBe(folded)
})
