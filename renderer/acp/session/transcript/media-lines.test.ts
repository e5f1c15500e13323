import { expect, test } from "vitest"
import { findMediaLines } from "./media-lines.ts"

test.each<[string, string[]]>([
  ["MEDIA:/a/b.png", ["/a/b.png"]],
  ["  media: ~/b.png  ", ["~/b.png"]],
  ['MEDIA:"/with space/b.png"', ["/with space/b.png"]],
  ["MEDIA:/with space/b.png", []],
  ['MEDIA:"/a', []],
  ["MEDIA:b.png", ["b.png"]],
  ["MEDIA:C:\\b.png", ["C:\\b.png"]],
  ["MEDIA:ftp://host/b.png", []],
  ["MEDIA:https://host/b.png", ["https://host/b.png"]],
  ["MEDIA:https://", []],
  ["MEDIA:`/a/b.png`", []],
  ["Look: MEDIA:/a/b.png", []],
  ["```\nMEDIA:/a\n```\nMEDIA:/b", ["/b"]],
  ["~~~\n```\nMEDIA:/a\n~~~\nMEDIA:/b", ["/b"]],
  ["```` md\n```\nMEDIA:/a\n````\nMEDIA:/b", ["/b"]],
  ["``` not `a` fence\nMEDIA:/a", ["/a"]],
])("the text %j refers to the files %j", (text, uris) => {
  expect(findMediaLines(text, "/w").map(({ uri }) => uri)).toEqual(uris)
})

test("a relative path is ignored without a working directory", () => {
  expect(findMediaLines("MEDIA:b.png\nMEDIA:/b.png", " ")).toEqual([{ line: 1, uri: "/b.png" }])
})
