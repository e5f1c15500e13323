import { expect, test } from "vitest"
import type { AcpTimelineItem, AcpToolCallItem } from "../timeline/types.ts"
import { imagesByCall } from "./late-images.ts"

const call = (id: string, output = "") =>
  ({ kind: "tool-call", id, outputParts: [{ kind: "markdown", text: output }] }) as unknown as AcpToolCallItem
const started = `Background task started for image generation (${crypto.randomUUID()})`
const message = (id: string, compat?: object) => ({ kind: "message-segment", id, compat }) as AcpTimelineItem
const image = (id: string) => message(id, { source: "image-generation" })
const ids = (items: readonly AcpTimelineItem[] = []) => items.map(({ id }) => id)

test("images between tool calls are taken out and belong to the call above them", () => {
  const [read, draw, write] = [call("read"), call("draw"), call("write")]
  const all = [read, draw, image("1"), image("2"), write, message("answer"), image("3")]
  const { items, imagesOf } = imagesByCall(all)
  expect(ids(items)).toEqual(["read", "draw", "write", "answer", "3"])
  expect(ids(imagesOf([read, draw, write]))).toEqual(["1", "2"])
  expect(imagesOf([write])).toBeUndefined()
})

test.each([
  ["17 × 23 = 391. The pictures are being made…", true],
  ["Here is the report.\n\nThe pictures are being made…", false],
  [`Long ${"story ".repeat(40)}`, false],
  // These texts have no row of their own.
  ["MEDIA:/home/ann/report.pdf", false],
  [" \n", false],
])("images are shown below the last text %j: %s", (text, isBelow) => {
  const calls = [call("circle", started), call("square", started)] as const
  const last = { ...message("last"), parts: [{ kind: "markdown", text }] } as AcpTimelineItem
  const items = [calls[0], image("1"), calls[1], image("2"), last]
  const { imagesOf } = imagesByCall(items)
  expect(ids(imagesOf([last]))).toEqual(isBelow ? ["1", "2"] : [])
  expect(ids(imagesOf(calls))).toEqual(isBelow ? [] : ["1", "2"])
  // The images would move up and down while the text grows.
  expect(ids(imagesByCall(items, true).imagesOf(calls))).toEqual(["1", "2"])
})

test("an image that arrived before further tool calls stays there when the turn ends", () => {
  const draw = call("draw", started)
  const last = { ...message("last"), parts: [{ kind: "markdown", text: "Done." }] } as AcpTimelineItem
  expect(ids(imagesByCall([draw, image("1"), call("read"), last]).imagesOf([draw]))).toEqual(["1"])
})
