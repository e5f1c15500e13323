import { expect, test } from "vitest"
import type { BrowserCommand } from "./browser.ts"
import { startFailure } from "./last-words.ts"

const command = { program: "/usr/bin/chromium", profile: "/home/me/.config/tessro/browser" } as BrowserCommand

// As Chromium 14x writes them.
test.each([
  ["Failed to create /home/me/.config/tessro/browser/SingletonLock: Permission denied (13)", true],
  ["Remote debugging pipe file descriptors are not open.", true],
  ["Missing X server or $DISPLAY", false],
])("%s", (words, isShutIn) => {
  const { message, stack } = startFailure(command, words)
  expect(message.includes("as a Snap or Flatpak")).toBe(isShutIn)
  expect(stack).toContain(words)
})
