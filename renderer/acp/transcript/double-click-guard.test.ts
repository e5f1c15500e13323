import { expect, test, vi } from "vitest"

test.each([
  ["a double click hits the next question", 1100, 1300, false],
  ["a slow double click hits the next question", 1400, 1500, false],
  ["the next question was visible for less than half a second", 1100, 1599, false],
  ["the next question was visible for half a second", 1100, 1600, true],
  ["a visible question has moved up less than half a second ago", 0, 1499, false],
  ["a question appears long after the last answer", 2000, 2001, true],
])("an answer is accepted only if the question could be read: %s", async (_, shownAt, now, isTaken) => {
  vi.resetModules()
  const { tryAcceptAnswer: acceptAnswer } = await import("./double-click-guard.ts")
  expect(acceptAnswer(999, 1000)).toBe(true)
  expect(acceptAnswer(shownAt, now)).toBe(isTaken)
})
