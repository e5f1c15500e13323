import { expect, test } from "vitest"
import type { AcpTimelineItem, AcpToolCallItem } from "../timeline/types.ts"
import { picturesByCall } from "./late-pictures.ts"

const call = (id: string) => ({ kind: "tool-call", id }) as AcpToolCallItem
const says = (id: string, compat?: object) => ({ kind: "message-segment", id, compat }) as AcpTimelineItem
const picture = (id: string) => says(id, { source: "image-generation" })
const ids = (items: readonly AcpTimelineItem[] = []) => items.map(({ id }) => id)

test("pictures leave the calls around them together, and belong to the one above them", () => {
  const [read, draw, write] = [call("read"), call("draw"), call("write")]
  const all = [read, draw, picture("1"), picture("2"), write, says("answer"), picture("3")]
  const { items, picturesOf } = picturesByCall(all)
  expect(ids(items)).toEqual(["read", "draw", "write", "answer", "3"])
  expect(ids(picturesOf([read, draw, write]))).toEqual(["1", "2"])
  expect(picturesOf([write])).toBeUndefined()
})

test.each([
  ["17 × 23 = 391. The picture is being made…", true],
  ["Here is the report.\n\nThe picture is being made…", false],
  [`Long ${"story ".repeat(40)}`, false],
])("the picture stands below %j: %s", (text, isBelow) => {
  const draw = call("draw")
  const last = { ...says("last"), parts: [{ kind: "markdown", text }] } as AcpTimelineItem
  const items = [draw, picture("1"), last]
  expect(ids(picturesByCall(items).picturesOf([isBelow ? last : draw]))).toEqual(["1"])
  // It would go up and down while the text grows.
  expect(ids(picturesByCall(items, true).picturesOf([draw]))).toEqual(["1"])
})
