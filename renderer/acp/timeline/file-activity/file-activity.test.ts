import { expect, test } from "vitest"
import { TimelineItems } from "../timeline-items.ts"
import type { AcpTimeline, AcpTimelineItem, AcpToolCallItem } from "../types.ts"
import { buildAcpFileActivity } from "./build-file-activity.ts"
import { groupFileActivityByTurn } from "./turn-diffs.ts"

let ids = 0

const tool = (title: string, input: object, status: AcpToolCallItem["status"] = "completed") => {
  const id = `t${ids++}`
  return {
    kind: "tool-call",
    id,
    toolCallId: id,
    title,
    status,
    input,
    outputParts: [],
    locations: [],
    historical: false,
  } satisfies AcpToolCallItem
}

const message = (role: "user" | "assistant", text: string, id = `m${ids++}`): AcpTimelineItem => ({
  kind: "message-segment",
  id,
  role,
  messageId: id,
  segmentIndex: 0,
  parts: [{ kind: "markdown", text }],
  blockCount: 1,
})

const activityOf = (items: readonly AcpTimelineItem[]) =>
  buildAcpFileActivity({
    timeline: {
      sessionId: "s",
      itemOrder: items.map(({ id }) => id),
      itemsById: new TimelineItems(new Map(items.map(item => [item.id, item]))),
    } as unknown as AcpTimeline,
    workspaceRoot: "/w",
    executionCwd: "/w",
  })

/** Returns the diffs of each file, and the summary of each turn. */
function summaryOf(...items: AcpTimelineItem[]) {
  const { fileGroups, turnSummariesByTurnId } = activityOf(items)
  return {
    diffs: fileGroups.map(({ relativePath, activities }) => [
      relativePath,
      ...groupFileActivityByTurn(activities).map(({ diff }) => diff && [diff.oldText, diff.newText]),
    ]),
    turns: [...turnSummariesByTurnId.values()].map(files =>
      files.map(({ relativePath, action, added, removed }) => [relativePath, action, added, removed]),
    ),
  }
}

const edit = (oldText: string, newText: string, path = "a.md") => tool("edit: a", { path, oldText, newText })

test("a file that is written and then edited counts as one created file", () => {
  const write = tool("write: a.md", { path: "a.md", content: "one\ntwo" })
  expect(summaryOf(write, edit("two", "$&three"))).toEqual({
    diffs: [["a.md", ["", "one\n$&three"]]],
    turns: [[["a.md", "created", 3, 1]]],
  })
})

test("an overwritten file is compared with its earlier content, if that is known", () => {
  const write = (content: string, output: object) => ({
    ...tool("write: a.md", { path: "a.md", content }),
    output,
  })
  const first = write("one\ntwo\n", { modified: 1, before: "one\n2\n" })
  const last = write("one\n", { modified: 1, before: "one\nthree\n" })
  expect(summaryOf(first, edit("two", "three"), last)).toEqual({
    diffs: [["a.md", ["one\n2\n", "one\n"]]],
    turns: [[["a.md", "modified", 2, 3]]],
  })
  expect(summaryOf(write("one", { modified: 1 }))).toEqual({
    diffs: [["a.md", null]],
    turns: [[["a.md", "modified", null, null]]],
  })
})

test("edits of the same passage are merged, others are listed beside them", () => {
  const both = tool("edit: a", {
    file_path: "/w/a.md",
    edits: [{ oldText: "x", newText: "y" }],
    oldText: "p",
    newText: "q",
  })
  expect(summaryOf(edit("a", "b"), edit("b", "c"), edit("a", "b"), both).diffs).toEqual([
    ["a.md", ["a\n\nx\n\np", "c\n\ny\n\nq"]],
  ])
})

test("a file that a patch moves counts as deleted at the old path and created at the new one", () => {
  const hunks = "*** Update File: a.txt\n*** Move to: b.txt\n-1\n+2\n*** Delete File: c.txt"
  const patch = tool("apply_patch: a.txt", { input: `*** Begin Patch\n${hunks}\n*** End Patch` })
  expect(summaryOf(patch)).toEqual({
    diffs: [
      ["a.txt", null],
      ["b.txt", ["1", "2"]],
      ["c.txt", null],
    ],
    turns: [
      [
        ["a.txt", "deleted", null, null],
        ["b.txt", "created", 1, 1],
        ["c.txt", "deleted", null, null],
      ],
    ],
  })
})

test("a file that a patch deletes and adds again counts as modified", () => {
  const hunks = "*** Delete File: a.txt\n*** Add File: a.txt\n+one\n+2"
  const patch = tool("apply_patch: 1 file", { input: `*** Begin Patch\n${hunks}\n*** End Patch` })
  expect(summaryOf({ ...patch, output: { before: { "a.txt": "one\ntwo\n" } } })).toEqual({
    diffs: [["a.txt", ["one\ntwo\n", "one\n2\n"]]],
    turns: [[["a.txt", "modified", 1, 1]]],
  })
})

test("only completed calls of writing tools count, and only for files in the workspace", () => {
  const nothing = [
    tool("write: a.md", { path: "a.md", content: "x" }, "failed"),
    tool("Write a.md", { path: "a.md", content: "x" }),
    tool("constructor: a.md", { path: "a.md", content: "x" }),
    tool("write: a.md", { path: "../a.md", content: "x" }),
    tool("write: a.md", { content: "x" }),
  ]
  expect(activityOf(nothing)).toMatchObject({ activities: [], uniqueFileCount: 0 })
})

test("a growing reply keeps all objects, and a new edit replaces only those of its file and turn", () => {
  const before = [message("user", "Go"), edit("a", "b"), edit("c", "d", "b.md"), message("user", "On")]
  const first = activityOf([...before, message("assistant", "Hel", "reply")])
  expect(activityOf([...before, message("assistant", "Hello", "reply")])).toBe(first)

  const next = activityOf([...before, message("assistant", "Hello", "reply"), edit("e", "f", "b.md")])
  const turn = first.activities[0]!.turnId
  expect(next.fileGroups[0]).toBe(first.fileGroups[0])
  expect(next.turnSummariesByTurnId.get(turn)).toBe(first.turnSummariesByTurnId.get(turn))
  expect(groupFileActivityByTurn(next.fileGroups[1]!.activities)).toHaveLength(2)
})
