import { safeStorage } from "#shell"
import { forwardToRenderer } from "./host-api/page-events.ts"

/**
 * Milliseconds. Most people have unlocked the key ring by then. On some desktops, its dialog is hidden behind the
 * window.
 */
const longWaitMs = 10_000

/**
 * Waits for the desktop's key ring, which may ask the user to unlock it. Notifies the page of a long wait and of the
 * result. To be called at the start, and before a new secret is stored: after a refusal, only that is worth another
 * dialog.
 */
export async function unlockKeyRing(): Promise<void> {
  const timer = setTimeout(() => forwardToRenderer("key-ring", "awaited"), longWaitMs)
  try {
    const state = await safeStorage.unlock()
    forwardToRenderer("key-ring", state === "closed" || state === "unanswered" ? "closed" : "settled")
  } finally {
    clearTimeout(timer)
  }
}
