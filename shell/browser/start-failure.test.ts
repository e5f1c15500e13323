import { expect, test } from "vitest"
import type { BrowserCommand } from "./browser.ts"
import { startFailure } from "./start-failure.ts"

const command = { program: "/usr/bin/chromium", profile: "/home/me/.config/tessro/browser" } as BrowserCommand

// Messages as Chromium 14x writes them.
test.each([
  ["Failed to create /home/me/.config/tessro/browser/SingletonLock: Permission denied (13)", "Snap"],
  ["Remote debugging pipe file descriptors are not open.", "Snap"],
  ["DevTools remote debugging is disallowed by the system admin.", "policy"],
  ["Protocol error (Target.attachToTarget): Not allowed", "policy"],
  ["Missing X server or $DISPLAY", undefined],
])("the error for a browser that doesn't start has the right advice: %s", (output, advice) => {
  const { message, stack } = startFailure(command, output)
  expect(/Snap|policy/.exec(message)?.[0]).toBe(advice)
  expect(stack).toContain(output)
})
