import { expect, test } from "vitest"
import { fakeHost } from "../core/stores/fake-host.ts"
import {
  clearFilePrefetchCache,
  getPrefetchedBaseline,
  prefetchFileBaseline,
  turnBaselineKey,
} from "./file-baselines.ts"

const host = fakeHost()
const settled = () => new Promise(resolve => setTimeout(resolve))

test("a file is read once a turn", async () => {
  host.answers["files.readText"] = { ok: true, content: "old" }
  const [first, second] = [turnBaselineKey(" s ", 1)!, turnBaselineKey("s", 2)!]
  prefetchFileBaseline(first, "/a")
  prefetchFileBaseline(first, "/a")
  await settled()
  prefetchFileBaseline(first, "/a")
  host.answers["files.readText"] = { ok: false, error: "notFound" }
  prefetchFileBaseline(second, "/a")
  await settled()
  expect(host.sent("files.readText")).toHaveLength(2)
  expect(getPrefetchedBaseline("s|turn:1", "/a")).toEqual({ status: "ok", content: "old" })
  expect(getPrefetchedBaseline("s|turn:2", "/a")).toEqual({ status: "missing" })
})

test("what is read for an emptied cache is dropped", async () => {
  prefetchFileBaseline("s|turn:3", "/a")
  clearFilePrefetchCache()
  await settled()
  expect(getPrefetchedBaseline("s|turn:3", "/a")).toBeUndefined()
  expect(turnBaselineKey("s", 0)).toBeNull()
})
