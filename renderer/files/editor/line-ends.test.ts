import { EditorState } from "@codemirror/state"
import { expect, test } from "vitest"
import { lineEndsOf } from "./line-ends.ts"

test.each([
  ["one\ntwo\n", 3],
  ["one\r\ntwo", 2],
  ["one\r\ntwo\nthree", 3],
  ["one\rtwo\r", 3],
])("the text %j has %i lines, and keeps its line endings", (text, count) => {
  const state = EditorState.create({ doc: text, extensions: lineEndsOf(text) })
  expect(state.doc.lines).toBe(count)
  expect(state.sliceDoc()).toBe(text)
})
