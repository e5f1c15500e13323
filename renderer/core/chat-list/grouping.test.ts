import { expect, test } from "vitest"
import type { ChatSessionSummary } from "../../chat-state/types.ts"
import {
  groupSessionsByWorkspace,
  sessionActivityTime,
  sessionKeysInWorkspace,
  sessionStartFromKey,
} from "./grouping.ts"
import { historyBucketOf } from "./history-buckets.ts"

const home = "~/.brantlix/workspace"

test.each([
  ["agent:main:session-1700000000000", 1_700_000_000_000],
  ["session-17000000000", 17_000_000_000],
  ["agent:main:session-1700000000000:more", 1_700_000_000_000],
  ["agent:main:session-1700000000", undefined],
  ["agent:main:old-session-1700000000000", undefined],
  ["agent:main:session-00000000000", undefined],
])("reads the start time, if there is one, from the key %s", (key, time) =>
  expect(sessionStartFromKey(key)).toBe(time),
)

test("a chat's activity time is the user's, or else the latest one, the list's or the key's", () => {
  const session = { key: "agent:main:session-1700000000000", updatedAt: 3 }
  const { key } = session
  expect(sessionActivityTime(session, { [key]: 9 }, { [key]: 5 })).toBe(5)
  expect(sessionActivityTime(session, { [key]: 9 }, { [key]: 0 })).toBe(9)
  expect(sessionActivityTime(session, { [key]: Number.NaN })).toBe(3)
  expect(sessionActivityTime({ key }, {})).toBe(1_700_000_000_000)
  expect(sessionActivityTime({ key: "agent:main:main" }, {})).toBe(0)
})

const at = (day: number, hour = 0, ms = 0) => new Date(2026, 5, day, hour, 0, 0, ms).getTime()

test.each([
  ["in the future", at(25), "today"],
  ["at midnight", at(20), "today"],
  ["a moment before midnight", at(20) - 1, "withinWeek"],
  ["seven days before that midnight", at(13), "withinWeek"],
  ["a moment more than seven days before that midnight", at(13) - 1, "withinMonth"],
  ["31 days ago", at(20) - 31 * 86_400_000, "older"],
  ["that never happened", 0, "older"],
])("finds the age group of an activity %s", (_, time, bucket) =>
  expect(historyBucketOf(time, at(20, 15))).toBe(bucket),
)

const session = (key: string, workspacePath?: string, createdLocally?: boolean): ChatSessionSummary => ({
  key,
  ...(workspacePath && { workspacePath }),
  ...(createdLocally && { createdLocally }),
})

test("workspaces are sorted by name in natural order, the default one first", () => {
  const paths = [
    "/w/Zeta",
    "/w/proj10",
    "/w/proj2",
    "/w/alpha",
    "/home/anna/.brantlix/workspace",
    "/b/alpha",
    home,
  ]
  const groups = groupSessionsByWorkspace(
    paths.map((path, index) => session(`${index}`, path)),
    { 4: 1, 6: 2 },
    "Default workspace",
    home,
  )
  expect(groups.map(group => [group.label, group.workspacePath])).toEqual([
    ["Default workspace", home],
    ["alpha", "/b/alpha"],
    ["alpha", "/w/alpha"],
    ["proj2", "/w/proj2"],
    ["proj10", "/w/proj10"],
    ["Zeta", "/w/Zeta"],
  ])
  expect(groups[0]?.sessions.map(({ session }) => session.key)).toEqual(["6", "4"])
})

test("a new chat without a folder belongs to the current workspace, a listed one to the default one", () => {
  const sessions = [session("new", undefined, true), session("listed"), session("there", "/w/site/")]
  expect(sessionKeysInWorkspace(sessions, "/w/site", "/w/site")).toEqual(["new", "there"])
  expect(sessionKeysInWorkspace(sessions, "/w/site//", home)).toEqual(["there"])
  expect(sessionKeysInWorkspace(sessions, "/Users/anna/.brantlix/workspace", home)).toEqual(["new", "listed"])
  expect(sessionKeysInWorkspace(sessions, " ", home)).toEqual([])
})
