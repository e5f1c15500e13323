import { toast } from "sonner"

const unseenResults = new Map<string, string>()

/** Shows a toast. It stays until the window has the focus, since the user may be working in another program. */
export function showTaskResult(message: string, { id }: { id: string }): void {
  if (document.hasFocus()) {
    toast(message, { id, duration: undefined })
    return
  }
  if (unseenResults.size === 0) addEventListener("focus", startTimers, { once: true })
  unseenResults.set(id, message)
  toast(message, { id, duration: Number.POSITIVE_INFINITY })
}

function startTimers(): void {
  const shown = new Set(toast.getToasts().map(({ id }) => id))
  // The click that focused the window may have closed a toast.
  for (const [id, message] of unseenResults) if (shown.has(id)) toast(message, { id, duration: undefined })
  unseenResults.clear()
}
