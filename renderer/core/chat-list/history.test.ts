import { expect, test } from "vitest"
import { reuseUnchanged } from "../structural-sharing.ts"
import { buildHistory, type HistorySource } from "./history.ts"

const now = new Date(2026, 5, 20, 15).getTime()
const hour = 3_600_000

const source = (changes: Partial<HistorySource>): HistorySource => ({
  sessions: [],
  sessionLabels: {},
  sessionLastActivity: {},
  sessionUserActivity: {},
  chatWorkspacePath: "/w/site",
  defaultLabel: "Default workspace",
  now,
  ...changes,
})

test("a new chat is listed only after it was used or named", () => {
  const sessions = ["idle", "named", "written", "answered"].map(key => ({ key, createdLocally: true }))
  const [block, ...others] = buildHistory(
    source({
      sessions,
      sessionLabels: { named: "Named", idle: "" },
      sessionUserActivity: { written: now - hour },
      sessionLastActivity: { answered: now },
    }),
  )
  expect(others).toEqual([])
  expect(block).toMatchObject({ path: "/w/site", label: "site", count: 3 })
  expect(block?.buckets.map(({ bucket, rows }) => [bucket, rows.map(row => row.key)])).toEqual([
    ["today", ["answered", "written"]],
    ["older", ["named"]],
  ])
})

test("within an age group, the chat with the user's latest message comes first", () => {
  const sessions = [{ key: "busy agent" }, { key: "busy user" }]
  const [block] = buildHistory(
    source({
      sessions,
      sessionLastActivity: { "busy agent": now, "busy user": now - 2 * hour },
      sessionUserActivity: { "busy agent": now - 3 * hour, "busy user": now - 2 * hour },
    }),
  )
  expect(block?.buckets[0]?.rows.map(row => row.key)).toEqual(["busy user", "busy agent"])
})

test("a row's title is the first available name", () => {
  const titles = (session: object, sessionLabels = {}) =>
    buildHistory(source({ sessions: [{ key: "agent:sales:main", ...session }], sessionLabels }))[0]
      ?.buckets[0]?.rows
  const names = { label: "label", displayName: "display" }
  expect(titles(names, { "agent:sales:main": "own" })).toMatchObject([{ title: "own" }])
  expect(titles(names)).toMatchObject([{ title: "label" }])
  expect(titles({ displayName: "display" })).toMatchObject([{ title: "display" }])
  expect(titles({})).toMatchObject([{ title: "agent:sales:main" }])
})

test("unchanged workspaces stay the same objects", () => {
  const build = (title: string) =>
    buildHistory(
      source({
        sessions: [
          { key: "a", workspacePath: "/w/a", updatedAt: now },
          { key: "b", workspacePath: "/w/b", updatedAt: now, label: title },
        ],
      }),
    )
  const first = build("old")
  expect(reuseUnchanged(first, build("old"))).toBe(first)
  const second = reuseUnchanged(first, build("new"))
  expect(second[0]).toBe(first[0])
  expect(second[1]).not.toBe(first[1])
  expect(second[1]?.buckets[0]?.rows[0]?.title).toBe("new")
  expect(reuseUnchanged(first, [])).toEqual([])
})
