import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { ModelError } from "../models/model.ts"
import type { ActiveRun } from "./active-run.ts"
import { askWithRetry } from "./ask-with-retry.ts"

vi.mock("./pause-before-retry.ts", () => ({
  pauseBeforeRetry: async (_run: ActiveRun, pause: number) => vi.setSystemTime(Date.now() + pause),
}))
beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())

test.each([
  ["a scheduled task is retried for 5 minutes", { wasDue: true }, {}, 300],
  ["a server that has answered before is retried for 5 minutes", {}, { hasResponded: true }, 300],
  ["a server that has never answered is retried for 10 seconds", {}, {}, 10],
])("without a network, %s", async (_, of, details, seconds) => {
  const run = { abortController: new AbortController(), ...of } as ActiveRun
  const begun = Date.now()
  const ask = async () => {
    throw Object.assign(new ModelError("unreachable", "Nobody there"), details)
  }
  await expect(askWithRetry(run, false, ask)).rejects.toThrow("Nobody there")
  expect((Date.now() - begun) / 1000).toBe(seconds)
})
