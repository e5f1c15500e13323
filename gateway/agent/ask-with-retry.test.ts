import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { ModelError } from "../models/model.ts"
import type { ActiveRun } from "./active-run.ts"
import { askWithRetry } from "./ask-with-retry.ts"

vi.mock("./wait-with-notice.ts", () => ({
  waitWithNotice: async (_run: ActiveRun, pause: number) => vi.setSystemTime(Date.now() + pause),
}))
beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())

test.each([
  ["a task whose time came by itself", { wasDue: true }, {}, 300],
  ["a server that has answered before", {}, { hasAnswered: true }, 300],
  ["an address that may be wrong", {}, {}, 10],
])("without a network, %s is tried for so long", async (_, of, details, seconds) => {
  const run = { abortController: new AbortController(), ...of } as ActiveRun
  const begun = Date.now()
  const ask = async () => {
    throw Object.assign(new ModelError("unreachable", "Nobody there"), details)
  }
  await expect(askWithRetry(run, false, ask)).rejects.toThrow("Nobody there")
  expect((Date.now() - begun) / 1000).toBe(seconds)
})
