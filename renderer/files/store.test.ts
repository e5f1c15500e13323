import { expect, test } from "vitest"
import { buildPreviewFile } from "./open-modes.ts"
import { useArtifactPanelStore } from "./store.ts"

const panel = () => useArtifactPanelStore.getState()

test.each([
  [27.5, 28],
  [71, 70],
  [50.4, 50.4],
  [Number.NaN, 45],
  [Number.POSITIVE_INFINITY, 45],
])("a width of %s becomes %s", (width, kept) => {
  panel().setWidthPct(width)
  expect(panel().widthPct).toBe(kept)
})

test("each wish to see a change is a new one; a file to look at is none", () => {
  panel().openChanges({ relativePath: "a.md" })
  panel().openChanges({ relativePath: "a.md" })
  expect(panel().focusedChange).toEqual({ relativePath: "a.md", navigationId: 2 })
  panel().openChanges(buildPreviewFile("/a.md"))
  expect(panel()).toMatchObject({ focusedChange: null, changeNavigationId: 2, tab: "changes" })
})
