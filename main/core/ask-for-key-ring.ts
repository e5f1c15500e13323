import { safeStorage } from "#shell"
import { forwardToRenderer } from "./host-api/page-events.ts"

/** Most people have opened it by then. On some desktops its question lies behind the window. */
const patience = 10_000

/**
 * Settles once the desktop's key ring has answered, which may ask the user to open it. The start waits for that. After
 * a "no", only a new secret of the user's is worth another question. The page is told of a long wait and of a "no".
 */
export async function askForKeyRing(): Promise<void> {
  const timer = setTimeout(() => forwardToRenderer("key-ring", "awaited"), patience)
  try {
    const state = await safeStorage.unlock()
    forwardToRenderer("key-ring", state === "closed" || state === "unanswered" ? "closed" : "settled")
  } finally {
    clearTimeout(timer)
  }
}
