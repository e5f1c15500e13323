import { expect, test, vi } from "vitest"

test.each([
  ["the next one, clicked again", 1100, 1300, false],
  ["the next one, clicked again slowly", 1400, 1500, false],
  ["the next one, hardly seen", 1100, 1599, false],
  ["the next one, read", 1100, 1600, true],
  ["one that stood below and has moved up", 0, 1499, false],
  ["one that comes up later", 2000, 2001, true],
])("after an answer, a question takes another: %s", async (_, shownAt, now, isTaken) => {
  vi.resetModules()
  const { acceptAnswer } = await import("./double-click-guard.ts")
  expect(acceptAnswer(999, 1000)).toBe(true)
  expect(acceptAnswer(shownAt, now)).toBe(isTaken)
})
