import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { BrowserWindow, safeStorage } from "../../shell/fake-shell.ts"
import type { KeyRingState } from "../../shell/types.ts"
import { unlockKeyRing } from "./unlock-key-ring.ts"
import * as mainWindow from "./window/main-window.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ["open", 9000, ["settled"]],
  ["open", 11_000, ["awaited", "settled"]],
  ["unanswered", 120_000, ["awaited", "closed"]],
  ["closed", 3000, ["closed"]],
  ["missing", 10, ["settled"]],
] as const)("if the key ring is %s after %i ms, the page gets the events %j", async (state, after, news) => {
  const window = new BrowserWindow()
  vi.spyOn(mainWindow, "getMainWindow").mockReturnValue(window)
  vi.spyOn(safeStorage, "unlock").mockImplementation(
    () => new Promise<KeyRingState>(answer => setTimeout(answer, after, state)),
  )
  const asked = unlockKeyRing()
  await vi.runAllTimersAsync()
  await asked
  expect(window.webContents.sent).toEqual(news.map(piece => ({ channel: "key-ring", args: [piece] })))
})
