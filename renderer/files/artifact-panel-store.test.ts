import { expect, test } from "vitest"
import { useArtifactPanelStore } from "./artifact-panel-store.ts"
import { buildPreviewFile } from "./open-modes.ts"

const panel = () => useArtifactPanelStore.getState()

test.each([
  [27.5, 28],
  [71, 70],
  [50.4, 50.4],
  [Number.NaN, 45],
  [Number.POSITIVE_INFINITY, 45],
])("the panel width %s is stored as %s", (width, kept) => {
  panel().setWidthPct(width)
  expect(panel().widthPct).toBe(kept)
})

test("each request to show a change gets a new id, a request to show a file doesn't", () => {
  panel().openChanges({ relativePath: "a.md" })
  panel().openChanges({ relativePath: "a.md" })
  expect(panel().focusedChange).toEqual({ relativePath: "a.md", navigationId: 2 })
  panel().openChanges(buildPreviewFile("/a.md"))
  expect(panel()).toMatchObject({ focusedChange: null, changeNavigationId: 2, tab: "changes" })
})
