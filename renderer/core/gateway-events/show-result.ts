import { toast } from "sonner"

const unseen = new Map<string, string>()

/** While the user works in another program, its few seconds would pass behind that program's window. */
export function showResult(message: string, { id }: { id: string }): void {
  if (document.hasFocus()) {
    toast(message, { id, duration: undefined })
    return
  }
  if (unseen.size === 0) addEventListener("focus", beginToEnd, { once: true })
  unseen.set(id, message)
  toast(message, { id, duration: Number.POSITIVE_INFINITY })
}

function beginToEnd(): void {
  const shown = new Set(toast.getToasts().map(({ id }) => id))
  // The click that brought the window back may have closed one.
  for (const [id, message] of unseen) if (shown.has(id)) toast(message, { id, duration: undefined })
  unseen.clear()
}
